#include "plim-host/OwnWindows/OwnerProgram.h"

#include <cstdio>
#include <iostream>
#include <iterator>

#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"
#include "plim-host/OwnWindows/HostWindows.h"

namespace plim_host {
namespace {

constexpr double longestQuestion = 24 * 60 * 60;
constexpr int cancelled = 1, failed = 2;

/// Throws when there can be no window.
std::optional<std::string> shown(const OwnerQuestion& question) {
  const System::Finished window = System::run(System::companion("plim-host"), {OwnerProgram::word},
                                              {.input = Base::toJSON(question).encoded(), .seconds = longestQuestion});
  if (window.exit.good()) return window.output;
  if (window.exit == System::Exit{cancelled}) return std::nullopt;
  if (window.stopped) return std::nullopt;
  throw std::runtime_error("no window can be shown: " + window.errors);
}

}  // namespace

std::optional<std::string> OwnerProgram::password(const std::string& reason) {
  return shown({.text = reason,
                .details = say(PlimWords::phrase("이 컴퓨터의 암호를 입력해 주세요"), language_),
                .yes = say(PlimWords::phrase("확인"), language_),
                .no = say(PlimWords::phrase("취소"), language_),
                .password = true});
}

void OwnerProgram::alert(const std::string& message, const std::string& details) {
  shown({.text = message, .details = details, .yes = say(PlimWords::phrase("확인"), language_)});
}

int OwnerProgram::command(const std::vector<std::string>&) {
  const std::string question(std::istreambuf_iterator<char>(std::cin), {});
  try {
    const auto answer = HostWindows::open()->ask(Base::fromJSON<OwnerQuestion>(Base::JSON::parse(question)));
    std::cout << answer.value_or("");
    return answer ? 0 : cancelled;
  } catch (const std::exception& error) {
    std::cerr << error.what();
    return failed;
  }
}

}  // namespace plim_host
