// Text result files are lines of numbers, which may break anywhere, and texts, which have a line or the rest
// of one to themselves. A count comes before what it counts.
//
//   2
//   dark red
//   blue
//   3 0 0.5 1 2.5        a list: its length, a number that stands for absent elements, the elements
//   -1                   no list
//
// Reader and writer remember their first failure and do nothing after it, so that a section is a plain run
// of reads or writes with one question at its end. No count is trusted: storage grows with what is really
// there. Both use the "C" form of numbers as long as they live, whatever the locale of the stream.
#pragma once

#include <iostream>
#include <ranges>
#include <vector>

#include "QRVArrayIO.h"
#include "QRVBuffer.h"

class QRV_EXPORT QRVDClassicNumbers {
public:
  explicit QRVDClassicNumbers(std::ios &stream);
  QRVDClassicNumbers(const QRVDClassicNumbers &) = delete;
  ~QRVDClassicNumbers();

private:
  std::ios &ivStream;
  const std::locale ivLocale;  // that the stream had
};

class QRV_EXPORT QRVDTextReader {
public:
  explicit QRVDTextReader(std::istream &in) : ivIn(in), ivClassic(in), ivWords(in) {}

  std::istream &stream() { return ivIn; }
  QRVBuffer &words() { return ivWords; }  // for keywords; a wrong one is raised, and no failure of the stream

  bool hasFailed() const { return ivIn.fail(); }
  void require(bool condition);                   // a failure unless it holds
  short status(const QRVString &fileName) const;  // 0, or raises that the file cannot be read

  // ---- Numbers; 0 after a failure -------------------------------------------------------------------------
  double real();
  long integer();  // small enough for sums of many of them
  long count();    // an integer that is not negative
  template <class Code>
  Code code() {  // of an enumeration of 32 bits
    const long number = integer();
    require(number == static_cast<int32_t>(number));
    return static_cast<Code>(number);
  }
  std::vector<double> reals(long count);
  std::vector<long> integers(long count);
  std::optional<std::vector<double>> list();
  std::vector<double> listOrEmpty() { return list().value_or(std::vector<double>()); }
  std::vector<double> basicList();  // as version 1 has them: the length comes second

  // ---- Texts ----------------------------------------------------------------------------------------------
  bool isAtLineEnd();  // nothing but blanks is left of the line
  void endLine();      // passes over what is left
  QRVString line();    // what is left of it, without the blanks around
  QRVString wholeLine();
  std::vector<QRVString> countedLines();  // a line with their count, then the lines as they stand

private:
  std::istream &ivIn;
  QRVDClassicNumbers ivClassic;
  QRVBuffer ivWords;
};

class QRV_EXPORT QRVDTextWriter {
public:
  explicit QRVDTextWriter(std::ostream &out) : ivOut(out), ivClassic(out) {}

  std::ostream &stream() { return ivOut; }
  template <class T>
  std::ostream &operator<<(const T &value) {
    return ivOut << value;
  }

  // A failure of the stream is raised only by the one that knows the file.
  short status() const;
  short status(const QRVString &fileName) const;
  void failAfterMessage();

  void line(const QRVString &text);  // refuses one with a line end in it
  void countedLines(const std::vector<QRVString> &texts);

  template <class T>
  void list(const std::optional<std::vector<T>> &values) {
    QRVArray<T> array;
    if (values)
      for (const T &value : *values) array.addAsLast(value);
    QRVArrayIO<T>::saveNumeric(ivOut, values ? &array : nullptr);
  }
  template <class T>
  void list(const std::vector<T> &values) {  // an empty one is none
    list(values.empty() ? std::nullopt : std::optional(values));
  }

private:
  std::ostream &ivOut;
  QRVDClassicNumbers ivClassic;
  bool ivIsRaised = false;
};
