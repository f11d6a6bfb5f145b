// A host that writes numbers as 1.234,5: so does every stream that is made while this lives.
#pragma once

#include <locale>

class HostLocale {
public:
  ~HostLocale() { std::locale::global(ivFormer); }

private:
  struct Numbers : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    std::string do_grouping() const override { return "\3"; }
  };
  const std::locale ivFormer = std::locale::global(std::locale(std::locale::classic(), new Numbers));
};
