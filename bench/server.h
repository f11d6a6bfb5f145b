// Calls the routines of the extender by their names, as the server does, but without reading SQL.
#pragma once

#include <algorithm>

#include "routineCaller.h"

class Server {
public:
  explicit Server(hrx::Database &database)
      : ivCaller(database, ivFolder, [](const std::string &, const std::string &) {}) {}

  std::vector<hrx::Value> call(std::string_view name, const std::vector<hrx::Value> &arguments) {
    return ivCaller.call(*std::ranges::find(ivRoutines, name, &hrx::Routine::name), arguments);
  }

private:
  // The libraries are built beside the measurements.
  const std::filesystem::path ivFolder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  const std::vector<hrx::Routine> ivRoutines = hrx::readRoutines(ivFolder / "routines.txt");
  hrx::RoutineCaller ivCaller;
};
