#pragma once
namespace hrx {
class Result {};
}  // namespace hrx
