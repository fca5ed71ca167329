#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <iostream>

#include "Base/Text/Text.h"
#include "Fakes/QueueCompanion.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Shared/LogText.h"

using PlimCore::LogText::oneLine;

/// The approval queue's companion program for a terminal, for trying: shows what agents ask, and takes "yes 1" or
/// "no 1". A host that runs for the same user finds it by itself.
int main(int count, char** arguments) try {
  const std::string always = count > 1 ? arguments[1] : "";
  if (count > 2 || (!always.empty() && always != "yes" && always != "no")) {
    std::cerr << "usage: queue-companion [yes|no]\n  With yes or no every ask gets that answer at once.\n";
    return 2;
  }
  std::signal(SIGPIPE, SIG_IGN);
  // They end the wait for a line, so that the queue is turned off again.
  struct sigaction end = {};
  end.sa_handler = [](int) {};
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) sigaction(signal, &end, nullptr);
  const char* locale = std::getenv("LANG");
  const bool isKorean = locale && std::string_view(locale).starts_with("ko");
  QueueCompanion companion(PlimCore::PlimFolder::path(), Base::homeFolder(), isKorean ? "ko" : "en");
  companion.onAsk = [&](const QueueCompanion::Ask& ask) {
    std::cout << companion.asks().size() << ": ";
    for (const std::string& text : {ask.what, ask.change, ask.why}) {
      // An agent's text must not steer the terminal.
      for (const std::string_view line : Base::lines(text)) std::cout << oneLine(line) << "\n   ";
    }
    std::cout << std::endl;
    if (!always.empty()) companion.decide(ask.id, always == "yes");
  };
  std::cout << "Agents' requests need these headers:\n";
  for (const auto& [name, value] : QueueCompanion::headers()) std::cout << "  " << name << ": " << value << "\n";
  std::cout << "Answer with \"yes 1\" or \"no 1\"." << std::endl;

  for (std::string line; std::getline(std::cin, line);) {
    std::vector<std::string_view> words = Base::words(line);
    if (words.empty()) continue;
    std::optional<int64_t> number = words.size() == 2 ? Base::wholeNumber(words[1]) : std::nullopt;
    std::vector<QueueCompanion::Ask> asks = companion.asks();
    bool known = number && *number >= 1 && static_cast<size_t>(*number) <= asks.size();
    bool decided = known && (words[0] == "yes" || words[0] == "no") &&
                   companion.decide(asks[static_cast<size_t>(*number) - 1].id, words[0] == "yes");
    std::cout << (decided ? "answered" : "there is no such open ask") << std::endl;
  }
} catch (const std::exception& error) {
  std::cerr << error.what() << "\n";
  return 1;
}
