// Hosts that write numbers in a way of their own.
#pragma once

#include <clocale>
#include <locale>
#include <tuple>

#include "folder.h"

// As 1.234,5: so does every stream that is made while this lives.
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

// As 1234,5: so does the C library while this lives.
class HostNumbers {
public:
  HostNumbers() {
    std::ofstream(ivFolder / "source")
        << "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n";
    std::ofstream(ivFolder / "map") << "<code_set_name> TEST\nCHARMAP\n<U002C> \\x2c\nEND CHARMAP\n";
    const std::string make =
        "cd '" + ivFolder.path() + "' && localedef -c -f ./map -i ./source ./comma 2>/dev/null";
    std::ignore = std::system(make.c_str());  // it complains of all that a locale of numbers alone lacks
    setenv("LOCPATH", ivFolder.path().c_str(), 1);
    if (!std::setlocale(LC_NUMERIC, "comma")) std::abort();
  }
  ~HostNumbers() {
    std::setlocale(LC_NUMERIC, "C");
    unsetenv("LOCPATH");
  }

private:
  const Folder ivFolder;
};
