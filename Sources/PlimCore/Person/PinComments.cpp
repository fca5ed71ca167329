#include "PlimCore/Person/PinComments.h"

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

std::vector<std::string> picturesOf(const std::vector<PinComment>& comments) {
  std::vector<std::string> names;
  for (const PinComment& each : comments) {
    if (each.picture) names.push_back(*each.picture);
    if (each.whole) names.push_back(*each.whole);
  }
  return names;
}

}  // namespace

PinError PinError::noSuchComment(const std::string& id) {
  return PinError("no comment " + id + "; call comments for the ids");
}
PinError PinError::emptyAnswer() { return PinError("answer is empty"); }

PinComments::PinComments(size_t kept, std::vector<PinComment> saved, Hooks hooks)
    : book_('c', kept, std::move(saved),
            [hooks = std::move(hooks)](const std::vector<PinComment>& all, const std::vector<PinComment>& dropped) {
              std::vector<std::string> pictures = picturesOf(dropped);
              if (!pictures.empty() && hooks.dropped) hooks.dropped(pictures);
              if (hooks.save) hooks.save(all);
            }) {}

std::vector<PinComment> PinComments::open() const {
  return book_.oldestFirst([](const PinComment& each) { return each.state == PinComment::State::open; });
}

PinComment PinComments::add(PinDraft draft, double at) {
  return book_.add({.text = std::move(draft.text),
                    .at = at,
                    .app = std::move(draft.app),
                    .appName = std::move(draft.appName),
                    .window = std::move(draft.window),
                    .place = draft.place,
                    .device = std::move(draft.device),
                    .screen = std::move(draft.screen),
                    .screens = std::move(draft.screens),
                    .system = std::move(draft.system),
                    .appState = std::move(draft.appState),
                    .point = draft.point,
                    .element = std::move(draft.element),
                    .picture = std::move(draft.picture),
                    .whole = std::move(draft.whole),
                    .drop = std::move(draft.drop)});
}

PinComment PinComments::answer(const std::string& id, std::string_view answer, double at) {
  std::string_view words = Base::trimmed(answer);
  if (words.empty()) throw PinError::emptyAnswer();
  std::optional<PinComment> answered = book_.change(id, [&](PinComment& comment) {
    comment.state = PinComment::State::answered;
    comment.answer = words;
    comment.answeredAt = at;
  });
  if (!answered) throw PinError::noSuchComment(id);
  return *answered;
}

}  // namespace PlimCore
