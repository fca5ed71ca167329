#include "PlimHost/Person/CardNumbers.h"

#include "Base/Files/JSONFile.h"
#include "Base/Random.h"

namespace plim_host {

int64_t firstCardNumber(const Base::Path& path, const CardNumbers& numbers,
                        const std::function<void(const std::string&)>& log) {
  const auto [first, end, ofOneRun] = numbers;
  // Most likely one that no run had, for when nothing is known of earlier ones.
  const int64_t any = first + static_cast<int64_t>(Base::randomNumber() % uint64_t(end - ofOneRun - first));
  int64_t number = any;
  Base::JSONFile<int64_t> file(path);
  auto known = [&] {
    try {
      return file.read().value_or(numbers.first);
    } catch (const Base::JSONError&) {
      return any;
    }
  };
  auto take = [&](int64_t& next) {
    if (next < numbers.first || next > numbers.end - numbers.ofOneRun) next = numbers.first;
    number = next;
    next += numbers.ofOneRun;
  };
  try {
    file.changeFrom(known, take);
  } catch (const std::exception& error) {
    log(file.name() + ": " + error.what() + "; the cards of this run have numbers by chance");
    return any;
  }
  return number;
}

}  // namespace plim_host
