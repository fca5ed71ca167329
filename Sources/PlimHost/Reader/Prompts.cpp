#include "PlimHost/Reader/Prompts.h"

#include <unistd.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/LogText.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Windows/HiddenWindows.h"

namespace plim_host {

using PlimCore::PersonPrompt;

namespace {

constexpr const char* ownName = "plim";
constexpr size_t levels = 9, childrenEach = 64;

/// A prompt with the window that shows it.
struct Open {
  PersonPrompt prompt;
  Desktop::Tree window;
};

/// The open prompts of all programs, ordered by their bundle ids.
std::vector<Open> openPrompts(AXReader& reader) {
  std::vector<Open> all;
  std::vector<Desktop::App> running = reader.services().apps.running();
  for (const std::string& id : reader.policy().agentHandsOffApps) {
    for (const Desktop::App& app : running) {
      auto application = app.id == id ? reader.application(app) : std::nullopt;
      if (!application) continue;
      for (const Desktop::Element& window : reader.accessibility().windows(*application).value) {
        Desktop::Tree tree = reader.accessibility().walk({window}, {.levels = levels, .childrenEach = childrenEach});
        const std::string& name = app.name.empty() ? id : app.name;
        auto prompts = PersonPrompt::read({.role = "AXApplication", .label = name, .children = nodes(tree)}, name);
        if (prompts.empty()) continue;
        prompts.front().isAgents = reader.services().isAgents(app.pid.value_or(0));
        prompts.front().window = window.hash();
        all.push_back({std::move(prompts.front()), std::move(tree)});
      }
    }
  }
  return all;
}

bool closeOwn(Desktop::Windows& windows) {
  bool closed = false;
  for (const Desktop::Window& each : windows.windows(true)) {
    if (!HiddenWindows::holds(each) || each.title == HiddenWindows::pillTitle) continue;
    closed |= windows.close(each.number) == Desktop::Code::ok;
  }
  return closed;
}

/// The password's field, else the last.
const Desktop::Element* fieldOf(const Desktop::Tree& window) {
  const Desktop::Element* last = nullptr;
  for (const Desktop::Tree::Node& each : window.nodes) {
    if (each.properties.role == "AXSecureTextField") return &each.element;
    if (PersonPrompt::isField(each.properties.role)) last = &each.element;
  }
  return last;
}

std::string inQuotes(std::string_view text) {
  return "\"" + PlimCore::LogText::oneLine(Base::replaced(Base::replaced(text, "\\", "\\\\"), "\"", "\\\"")) + "\"";
}

}  // namespace

std::optional<PersonPrompt> ownPrompt(Desktop::Windows& windows, uint32_t number, PlimWords::Lang lang) {
  const std::optional<Desktop::Window> window = number ? windows.window(number) : std::nullopt;
  if (!window || !window->onScreen || !HiddenWindows::holds(*window)) return std::nullopt;
  return PersonPrompt{
      .app = ownName,
      .text = say(PlimWords::phrase("컴퓨터에 plim 창이 열려 있어요. 폰에는 보이지 않고 폰에서 누를 수 없어요."), lang),
      .buttons = {say(PlimWords::phrase("컴퓨터에서 닫기"), lang)}};
}

std::vector<PersonPrompt> prompts(AXReader& reader) {
  std::vector<PersonPrompt> all;
  for (Open& each : openPrompts(reader)) all.push_back(std::move(each.prompt));
  if (reader.services().windows.shellHasKeyboard()) {
    all.push_back({.app = "the desktop's shell",
                   .text = "it has the keyboard, as while it asks for a password; only the person can go on there"});
  }
  return all;
}

bool press(AXReader& reader, const std::string& button, const std::optional<std::string>& typed,
           const PersonPrompt& in) {
  if (in.app == ownName) return closeOwn(reader.services().windows);
  std::vector<Open> open = openPrompts(reader);
  auto found = std::ranges::find(open, in, &Open::prompt);
  if (found == open.end()) return false;
  const std::vector<Desktop::Tree::Node>& nodes = found->window.nodes;
  auto pressed = std::ranges::find_if(nodes, [&](const Desktop::Tree::Node& each) {
    return each.properties.role == "AXButton" && each.properties.label() == button;
  });
  if (pressed == nodes.end()) return false;
  if (typed) {
    const Desktop::Element* field = fieldOf(found->window);
    if (!field || reader.accessibility().setValue(*field, *typed) != Desktop::Code::ok) return false;
  }
  return reader.accessibility().perform(pressed->element, "AXPress") == Desktop::Code::ok;
}

PersonPrompt promptFor(AXReader& reader, const std::string& button, bool typed) {
  std::vector<PersonPrompt> open = prompts(reader);
  if (open.empty()) throw PromptNotAnswered("no prompt only the person answers is open");
  std::erase_if(open, [&](const PersonPrompt& each) {
    return !std::ranges::count(each.buttons, button) || (typed && !each.field);
  });
  if (open.empty()) {
    throw PromptNotAnswered("no open prompt has the button " + inQuotes(button) +
                            (typed ? " and a password field" : "") + "; status lists them");
  }
  if (open.size() > 1) {
    throw PromptNotAnswered(std::to_string(open.size()) + " open prompts fit; answer them at the computer");
  }
  if (typed && open.front().isAgents) {
    throw PromptNotAnswered(open.front().app +
                            " was started by a command, and gets no value of the vault; the person answers it on their "
                            "phone or at the computer");
  }
  return std::move(open.front());
}

void answer(AXReader& reader, const std::string& button, const std::optional<std::string>& typed) {
  const PersonPrompt prompt = promptFor(reader, button, typed.has_value());
  if (!press(reader, button, typed, prompt)) {
    throw PromptNotAnswered(prompt.app + " did not take the answer; the person answers it at the computer");
  }
}

}  // namespace plim_host
