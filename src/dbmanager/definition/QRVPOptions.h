// What a caller can ask of a new table or index, and what the steps of its creation hand to each other. The
// numbers stand in the trace.
#pragma once

#include "QRVPCatalogInfo.h"

// What becomes of a table or view that has the name of the new table.
enum QRV_OutputOption : int {
  QRV_CREATE_NEW_TABLE = 0,  // it is an error
  QRV_REPLACE_TABLE = 1,
  QRV_APPEND_TO_TABLE = 2  // a table stays to receive the rows; a view is replaced
};

enum QRV_PARTITION_OPTION : int {
  QRV_PARTITION_NONE = 0,
  QRV_PARTITION_BY_KEY = 1,             // takes over a partitioning key, where one fits
  QRV_PARTITION_BY_KEY_PLAIN_INDEX = 2  // likewise, but an index for that key is not unique
};

// Where the partitioning key of a new table comes from.
enum QRV_PARTINFO_SRC : int {
  QRV_PARTINFO_NONE = 0,  // the server decides
  QRV_PARTINFO_EXISTING_TABLE = 1,
  QRV_PARTINFO_BASED_ON_TABLE = 2  // or from the caller
};

enum QRV_INDEX_OPTION : int {
  QRV_INDEX_AS_DESCRIBED = 0,
  QRV_INDEX_PLAIN = 1,  // neither unique nor a primary key, whatever its description says
  QRV_INDEX_COPIED = 2  // as described, for another table
};

// What an output option means for the database as it is now.
struct QRVPOutputCheck {
  bool create = true;       // false: the existing table receives the rows
  bool exists = false;      // a table or view has the name, ...
  QRVPTableInfo existing;   // ... this one
  QRVString qualifiedName;  // of the new table, as SQL writes it
};
