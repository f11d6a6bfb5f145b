// The database manager's names for its ordered lists of values. An equality sequence is one that is searched
// for equal elements (std::find).
#pragma once

#include <vector>

template <class T>
using JSequence = std::vector<T>;

template <class T>
using JEqualitySequence = std::vector<T>;
