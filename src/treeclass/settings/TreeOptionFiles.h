// Text files for programs that drive the kernel from a command line. No task reaches them: the power option
// -par reads no file. What returns a negative status has raised it.
#pragma once

#include <fstream>

#include "QRVString.h"

// The argument behind the first -par; empty when there is none.
QRV_EXPORT JString getParameterFileName(int argc, const char *const *argv);
// The words of a file with one blank between them. Returns their number, or -1.
QRV_EXPORT int readOptionsFile(const JString &fileName, JString &options);

// Numbers in these files look alike in every host, whatever locale that has given to C++.
QRV_EXPORT short openInFile(const JString &name, std::ifstream &stream);
QRV_EXPORT short openOutFile(const JString &name, std::ofstream &stream);  // emptied; reals get nine digits
// The next line that is not empty. False at the end, and for a line that does not fit.
QRV_EXPORT bool getNextLine(std::istream &stream, char *buffer, int size);
// Copies the lines of a file, as far as they have at most 1999 characters.
QRV_EXPORT short ConcatFiles(std::ostream &out, const JString &name);
