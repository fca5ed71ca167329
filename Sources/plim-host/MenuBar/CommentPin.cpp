#include "plim-host/MenuBar/CommentPin.h"

#include <map>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Person/PinPicture.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Person/CommentFile.h"
#include "PlimHost/Reader/AXPin.h"
#include "PlimHost/Review/ReviewAlerts.h"
#include "plim-host/OwnWindows/CommentWindows.h"

namespace plim_host {
namespace {

using PlimWords::phrase;
using PlimWords::whyOf;

/// What people call an element; missing for one that has no name in everyday words.
std::optional<PlimWords::Phrase> wordOf(const std::string& role) {
  static const std::map<std::string_view, PlimWords::Phrase> words = {
      {"AXTextArea", phrase("글 칸")},     {"AXTextField", phrase("글 칸")},    {"AXSearchField", phrase("찾기 칸")},
      {"AXButton", phrase("버튼")},        {"AXMenuButton", phrase("버튼")},    {"AXPopUpButton", phrase("고르는 칸")},
      {"AXComboBox", phrase("고르는 칸")}, {"AXCheckBox", phrase("체크 칸")},   {"AXRadioButton", phrase("고르는 칸")},
      {"AXLink", phrase("웹 링크")},       {"AXImage", phrase("그림")},         {"AXStaticText", phrase("글")},
      {"AXHeading", phrase("제목")},       {"AXMenuItem", phrase("메뉴 항목")}, {"AXMenuBarItem", phrase("메뉴 항목")},
      {"AXTable", phrase("표")},           {"AXCell", phrase("표의 칸")},       {"AXList", phrase("목록")},
      {"AXSlider", phrase("슬라이더")},    {"AXWebArea", phrase("페이지")}};
  const auto found = words.find(role);
  return found == words.end() ? std::nullopt : std::optional(found->second);
}

/// In the person's words, such as "Mousepad · text field “Name”".
std::string described(const AXPin::Found& found, PlimWords::Lang lang) {
  std::vector<std::string> parts;
  if (found.appName) parts.push_back(*found.appName);
  if (found.element) {
    const std::optional<std::string>& label = found.element->label;
    const std::optional<PlimWords::Phrase> word = wordOf(found.element->role);
    std::vector<std::string> element;
    if (word) element.push_back(say(*word, lang));
    if (label) element.push_back("“" + *label + "”");
    if (!element.empty()) parts.push_back(Base::joined(element, " "));
  }
  return Base::joined(parts, " · ");
}

CommentWindows::Under under(AXReader& reader, Desktop::Point point, PlimWords::Lang lang) {
  const AXPin::Found found = AXPin::at(reader, point, false);
  CommentWindows::Under under{.about = described(found, lang)};
  if (found.element && found.element->frame) {
    const PlimCore::PinRect& frame = *found.element->frame;
    under.frame = {frame.x, frame.y, frame.width, frame.height};
  }
  return under;
}

}  // namespace

void CommentPin::start() {
  auto look = [this](Desktop::Point point, const CommentWindows::Look& answer) {
    work_.start([=, this] { answer(under(services_.reader, point, services_.lang)); });
  };
  auto done = [this](std::optional<Desktop::Point> point) {
    if (point) ask({point->x, point->y});
  };
  work_.start([=, this] {
    awaitScreen();
    const std::string keys = say(phrase("화살표로 움직이고 Return으로 골라요"), services_.lang);
    services_.windows.pick({keys, look, done});
  });
}

/// Until a window of ours that was just closed has left the screen.
void CommentPin::awaitScreen() const { Base::pause(Base::monotonicClock(), services_.policy.commentPinPictureWait); }

/// The person writes while the place is looked at.
void CommentPin::ask(PlimCore::PinPoint point) {
  const auto seen = std::make_shared<Base::Answer<Seen>>();
  auto said = [&](const PlimWords::Phrase& phrase) { return say(phrase, services_.lang); };
  const CommentWindows::About tell = services_.windows.ask({.title = said(phrase("코멘트 남기기")),
                                                            .hint = said(phrase("에이전트에게 바꿀 점을 한 줄로")),
                                                            .keep = said(phrase("남기기")),
                                                            .cancel = said(phrase("취소")),
                                                            .discard = said(phrase("쓴 것을 버릴까요?")),
                                                            .drop = said(phrase("버리기")),
                                                            .goOn = said(phrase("계속 쓰기"))},
                                                           [=, this](const std::string& text) {
                                                             if (Base::trimmed(text).empty()) return;
                                                             work_.start([=, this] {
                                                               std::optional<Seen> it = seen->wait();
                                                               if (!it) return;
                                                               it->draft.text = Base::trimmed(text);
                                                               keep(std::move(it->draft), it->picture);
                                                             });
                                                           });
  work_.start([=, this] {
    awaitScreen();
    const Seen it = look(point);
    seen->settle(it);
    tell(it.about);
  });
}

CommentPin::Seen CommentPin::look(PlimCore::PinPoint point) const {
  AXPin::Found found;
  try {
    found = AXPin::at(services_.reader, {point.x, point.y}, true);
  } catch (const std::exception& error) {
    services_.log(std::string("comment: nothing found there: ") + error.what());
  }
  const std::optional<PlimCore::PinRect> frame = found.element ? found.element->frame : std::nullopt;
  return {.draft = {.app = found.app,
                    .appName = found.appName,
                    .window = found.window,
                    .point = point,
                    .element = found.element},
          .about = described(found, services_.lang),
          .picture = picture(PlimCore::PinPicture::region(point, frame, services_.policy))};
}

/// Empty when there is none.
std::string CommentPin::picture(const PlimCore::PinRect& region) const {
  try {
    const Desktop::Rectangle area{region.x, region.y, region.width, region.height};
    const AgentCapture::Still still =
        services_.capture.still({PlimMCP::ShotSource::Front()}, area, services_.policy.agentScreenshotLongEdge, false);
    return still.picture.png().value_or("");
  } catch (const std::exception& error) {
    services_.log(std::string("comment: no picture: ") + error.what());
    return "";
  }
}

void CommentPin::keep(PlimCore::PinDraft draft, const std::string& picture) const {
  if (!picture.empty()) draft.picture = services_.comments.keep(picture);
  const std::optional<std::string> file = draft.picture;
  const std::string where =
      draft.app.value_or("no app") + " " + (draft.element ? draft.element->role : std::string("no element"));
  try {
    const auto comment = services_.comments.board().add(std::move(draft), Base::systemWallClock().since1970());
    services_.log("comment " + comment.id + " on " + where);
  } catch (const std::exception& error) {
    if (file) services_.comments.drop(*file);
    services_.log(std::string("comment: not kept: ") + error.what());
    services_.alerts.show({.title = say(phrase("코멘트 남기기"), services_.lang),
                           .text = say(phrase("코멘트를 남기지 못했어요: %@", whyOf(error)), services_.lang),
                           .close = say(phrase("닫기"), services_.lang)});
  }
}

}  // namespace plim_host
