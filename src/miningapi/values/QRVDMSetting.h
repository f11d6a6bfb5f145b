// The parameters of the settings as rows of tables: how messages call each, which numbers it takes, and the
// way to its attribute through the children that it stands in.
//
//   constexpr QRVDMSetting maxNOClus{"maxNumberOfClusters", QRV_NOT_NEGATIVE,
//                                    &QRVMiningSettings::clusSettings,
//                                    &QRVClusSettings::maxNumberOfClusters};
#pragma once

#include <limits>
#include <tuple>
#include <type_traits>

// The numbers that a setting takes, both ends included, and how a message shows them.
struct QRVDMRange {
  const char *text;
  double from;
  double to = std::numeric_limits<double>::max();

  bool contains(double number) const { return from <= number && number <= to; }
};

inline constexpr QRVDMRange QRV_POSITIVE{">0", std::numeric_limits<double>::denorm_min()};
inline constexpr QRVDMRange QRV_NOT_NEGATIVE{">=0", 0};
inline constexpr QRVDMRange QRV_FRACTION{"0..1", 0, 1};
inline constexpr QRVDMRange QRV_PERCENT{"0..100", 0, 100};

template <class... Steps>
struct QRVDMPath {
  constexpr explicit QRVDMPath(Steps... steps) : ivSteps(steps...) {}

  // The attribute in an element. In one that is const it is to be read, and blank when a child on the way is
  // absent. In any other it is to be changed, and every child on the way is there from now on.
  auto &in(auto &element) const {
    return std::apply(
        [&](auto... steps) -> auto & { return follow(element, steps...); }, ivSteps);
  }

private:
  static auto &follow(auto &element, auto step, auto... rest) {
    auto &next = element.*step;
    if constexpr (sizeof...(rest) == 0) {
      return next;
    } else if constexpr (std::is_const_v<std::remove_reference_t<decltype(next)>>) {
      return follow(next.get(), rest...);
    } else {
      return follow(next.open(), rest...);
    }
  }

  std::tuple<Steps...> ivSteps;
};

template <class... Steps>
struct QRVDMSetting : QRVDMPath<Steps...> {
  constexpr QRVDMSetting(const char *attributeName, const QRVDMRange &allowed, Steps... steps)
      : QRVDMPath<Steps...>(steps...), name(attributeName), range(allowed) {}

  const char *name;
  QRVDMRange range;
};
