// A statement handle: a text, its parameters, which outlive every text, and a cursor over its result.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "connection.h"
#include "cursor.h"
#include "parameter.h"
#include "prepared.h"

namespace hrx {

class Statement : public Handle {
public:
  explicit Statement(Connection &connection) : ivConnection(connection) {}

  void prepare(std::string_view text);
  // Reads the complete result, or changes data: SQL_NO_DATA when no row was there to change. SQL_NEED_DATA
  // when a parameter is sent in pieces: nextData then asks for each of them, and its last call runs the
  // statement.
  SQLRETURN execute();
  SQLRETURN executeDirect(std::string_view text);
  SQLRETURN nextData(void **token);
  void putData(std::string_view piece);
  // Gives up the result and the data sent so far; text and bindings stay.
  void close();

  void bind(SQLUSMALLINT number, const Parameter &parameter);
  // Rows of the result, or rows changed.
  size_t rowCount() const { return ivRowCount; }
  // The compiled statement, for its description.
  Prepared &prepared();
  const Connection &connection() const { return ivConnection; }

  Cursor cursor{diagnostics};

private:
  size_t parameterCount();
  SQLRETURN run();
  SQLRETURN read();
  SQLRETURN change();
  void open(std::shared_ptr<const Result> result);

  Connection &ivConnection;
  std::string ivText;
  std::unique_ptr<Prepared> ivPrepared;  // none when the text was answered by a kept result
  std::vector<Parameter> ivParameters;
  bool ivNeedsData = false;
  size_t ivAsked = 0;  // parameters that nextData has passed
  size_t ivRowCount = 0;
};

}  // namespace hrx
