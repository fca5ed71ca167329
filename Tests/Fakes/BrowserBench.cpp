#include "Fakes/BrowserBench.h"

#include "Fakes/Eventually.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/ElementID.h"

namespace BrowserBench {

TestPainter::Covered TestPainter::covered(const std::string& png, const Known& known, const PlimCore::TextPlace&,
                                          const PlimCore::BrowserPolicy& policy, const PlimCore::SecretFilter&) {
  const auto boxes = known(static_cast<int>(policy.browserViewportWidth), 0);
  return {png, 0, 0, static_cast<int64_t>(boxes.size())};
}

std::unique_ptr<PrivateBrowser> PrivateBrowserTest::start() {
  return std::make_unique<PrivateBrowser>(PrivateBrowser::Services{
      .host = host,
      .painter = painter,
      .filter = filter,
      .policy = policy,
      .folder = folder,
      .person = {.way = [this](const auto& block) { return PlimCore::BlockRule::way(block, rules, false); },
                 .getsCards = [] { return true; },
                 .ask = [this](const auto& words, const auto& choices, const auto&,
                               double) -> std::optional<PlimCore::AskChoice> {
                   question = say(words, PlimWords::Lang::en);
                   asked++;
                   eventually([this] { return !ponders; });
                   return says && std::ranges::count(choices, *says) ? says : std::nullopt;
                 },
                 .askTyped = [this](const auto&, const auto& choices, const auto&, double) -> BrowserPerson::Typed {
                   return {choices.front(), letters};
                 },
                 .askText = [this](const auto&, const auto& choices, const std::string&,
                                   double) -> BrowserPerson::Typed {
                   return {says && std::ranges::count(choices, *says) ? says : std::nullopt, letters};
                 },
                 .ended =
                     [this](const auto&, const auto& choice, const std::string& by) {
                       std::lock_guard hold(lock);
                       ends.push_back((choice ? say(PlimCore::title(*choice), PlimWords::Lang::en) : "late") + " on " +
                                      by);
                     },
                 .turn = [this](const auto& turn, const auto&) { turns.put(turn); },
                 .holdKey = [](const std::string& text) -> std::optional<std::string> {
                   return text.starts_with("KEY") ? std::optional("{{secret:1}}") : std::nullopt;
                 },
                 .typedPassword =
                     [this](const std::string& password, const std::string&) {
                       std::lock_guard hold(lock);
                       passwords.push_back(password);
                     }},
      .log =
          [this](const std::string& line) {
            std::lock_guard hold(lock);
            log.push_back(line);
          },
      .readFile = [](const std::string& path) { return Base::readFile(path).value(); },
      .quiet = [this](std::string_view) { return styles; },
      .keepPasskey =
          [this](const PlimCore::Passkey& passkey, const std::string& key) {
            std::lock_guard hold(lock);
            made.emplace_back(passkey, key);
            return true;
          },
      .pointed =
          [this](const PlimProtocol::BrowserPointer& step) {
            std::lock_guard hold(lock);
            steps.push_back(step);
          },
      .told = [](const auto&, const auto&, const auto&) {}});
}

void PrivateBrowserTest::serve(const std::string& path, std::string_view page) {
  std::lock_guard hold(lock);
  pages[path] = page;
}

void PrivateBrowserTest::show(const std::string& html, const std::string& tab) {
  serve("/" + tab, html);
  browser->open(server.address() + "/" + tab, tab);
}

std::string PrivateBrowserTest::outline(const AgentBrowser::Place& tab) {
  const PlimCore::AXSnapshot page = browser->read(tab);
  return PlimCore::AXOutline::text(
      PlimCore::AXOutline::rows(page.root, {.policy = policy, .filter = filter, .at = page.place(), .fold = false}),
      PlimCore::OutlineView::all);
}

std::string PrivateBrowserTest::find(const std::string& text, const std::string& tab) {
  const PlimCore::AXSnapshot page = browser->read(tab);
  const auto found = PlimCore::AXOutline::find(page.root, {.text = text}, 1, page.place(), filter);
  if (found.empty()) throw std::runtime_error("the page does not show " + text);
  return PlimCore::ElementID{page.id, found.front()->handle}.text();
}

void PrivateBrowserTest::click(const std::string& text, const std::string& tab) {
  browser->click(find(text, tab), PlimCore::MouseButton::left, 1);
}

pid_t PrivateBrowserTest::process() {
  std::lock_guard hold(lock);
  for (auto line = log.rbegin(); line != log.rend(); ++line) {
    if (line->starts_with("started ")) return std::stoi(line->substr(line->rfind(' ')));
  }
  return 0;
}

}  // namespace BrowserBench
