// A CLOB or mining value as a routine gets it.
#pragma once

#include <cstdint>
#include <string>

struct Clob {
  uint32_t length;
  char data[];
};

inline std::string textOf(const Clob *clob) {
  return {clob->data, clob->length};
}
