#include "PlimHost/Person/CardNumbers.h"

#include "Base/Files/JSONFile.h"
#include "Base/Random.h"
#include "PlimCore/Person/PersonCardID.h"

namespace plim_host {
namespace {

constexpr int64_t first = PlimCore::PersonCardID::confirmBase;
constexpr int64_t end = -PlimCore::PersonCardID::unlockWire;
constexpr int64_t ofOneRun = 100'000;

/// Most likely one that no run had, for when nothing is known of earlier ones.
int64_t anyNumber() { return first + static_cast<int64_t>(Base::randomNumber() % (end - ofOneRun - first)); }

}  // namespace

int64_t firstCardNumber(const Base::Path& path, const std::function<void(const std::string&)>& log) {
  Base::JSONFile<int64_t> file(path);
  int64_t number = anyNumber();
  auto known = [&] {
    try {
      return file.read().value_or(first);
    } catch (const Base::JSONError&) {
      return number;
    }
  };
  auto take = [&](int64_t& next) {
    if (next < first || next > end - ofOneRun) next = first;
    number = next;
    next += ofOneRun;
  };
  try {
    file.changeFrom(known, take);
  } catch (const std::exception& error) {
    log(file.name() + ": " + error.what() + "; the cards of this run have numbers by chance");
    return anyNumber();
  }
  return number;
}

}  // namespace plim_host
