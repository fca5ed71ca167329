#include "PlimCore/Browser/Block.h"

#include <array>
#include <cmath>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimCore {
namespace {

using Base::JSON;

std::string textAt(const JSON& json, std::string_view key) { return json.textAt(key).value_or(""); }

std::optional<BlockEvent> dialog(const JSON& event, std::string_view, std::string_view page) {
  std::string url = textAt(event, "url");
  if (url.empty()) url = page;
  bool leaves = textAt(event, "type") == "beforeunload";
  return BlockEvent{{BlockKind::dialog, url, leaves ? "이 페이지를 떠날까요?" : textAt(event, "message")}, {}};
}

std::optional<BlockEvent> download(const JSON& event, std::string_view, std::string_view) {
  return BlockEvent{{BlockKind::download, textAt(event, "url"), textAt(event, "suggestedFilename")},
                    textAt(event, "guid")};
}

std::optional<BlockEvent> upload(const JSON& event, std::string_view, std::string_view page) {
  const JSON* field = event["backendNodeId"];
  std::optional<double> node = field ? field->number() : std::nullopt;
  bool several = textAt(event, "mode") == "selectMultiple";
  return BlockEvent{{BlockKind::upload, std::string(page), several ? "multiple" : ""},
                    node ? std::optional(Base::text(*node)) : std::nullopt};
}

std::optional<BlockEvent> popup(const JSON& event, std::string_view target, std::string_view page) {
  const JSON* info = event["targetInfo"];
  if (!info || textAt(*info, "type") != "page" || textAt(*info, "openerId") != target) return std::nullopt;
  return BlockEvent{{BlockKind::popup, std::string(page), textAt(*info, "url")}, textAt(*info, "targetId")};
}

JSON parsed(std::string_view body) {
  try {
    return JSON::parse(body);
  } catch (const Base::JSONError&) {
    return {};
  }
}

std::string_view wordOf(AskChoice::Kind kind) {
  constexpr std::array<std::string_view, 7> words = {"answer", "live", "show", "ownChrome", "decline", "done", "enter"};
  return words[static_cast<size_t>(kind)];
}

}  // namespace

std::string plainAddress(const std::string& address) { return address.substr(0, address.find_first_of("?#")); }

std::string Block::site() const {
  std::optional<Base::URL> address = Base::URL::parse(url);
  return address && address->host && !address->host->empty() ? *address->host : url;
}

std::optional<BlockEvent> BlockEvent::read(std::string_view method, std::string_view body, std::string_view target,
                                           std::string_view page) {
  using Read = std::optional<BlockEvent> (*)(const JSON&, std::string_view, std::string_view);
  constexpr std::pair<std::string_view, Read> events[] = {{"Page.javascriptDialogOpening", dialog},
                                                          {"Browser.downloadWillBegin", download},
                                                          {"Page.fileChooserOpened", upload},
                                                          {"Target.targetCreated", popup}};
  for (const auto& [name, read] : events) {
    if (name == method) return read(parsed(body), target, page);
  }
  return std::nullopt;
}

std::string Way::text() const {
  if (const PageAnswer* answer = as<PageAnswer>()) return "answer(" + std::string(Base::textOf(*answer)) + ")";
  if (const Refuse* refuse = as<Refuse>()) return "refuse(" + refuse->reason + ")";
  if (as<FileFromAgent>()) return "fileFromAgent";
  std::vector<std::string_view> words;
  for (const AskChoice& choice : as<AskPerson>()->choices) {
    words.push_back(choice.answer ? Base::textOf(*choice.answer) : wordOf(choice.kind));
  }
  return "askPerson(" + Base::joined(words, ", ") + ")";
}

}  // namespace PlimCore
