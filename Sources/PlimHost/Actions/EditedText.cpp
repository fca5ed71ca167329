#include "PlimHost/Actions/EditedText.h"

#include <limits>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Typing.h"

namespace plim_host {

EditedText::EditedText(const SinkServices& services, std::string app, Send send)
    : services_(services), app_(std::move(app)), send_(std::move(send)) {
  if (look()) behind_ = now_->behind;
}

bool EditedText::look() {
  Base::Moment::passes();
  now_ = textCursor(services_.reader, app_);
  place_ = now_ ? caretPlace(services_.reader).value_or(0) : 0;
  return now_.has_value();
}

void EditedText::type(std::string_view text) {
  while (!text.empty()) {
    const std::string line(text.substr(0, text.find('\n')));
    if (!line.empty()) send_(line);
    place_ += std::ssize(Base::codePoints(line));
    mayWiden_ |= line.find('\t') != line.npos;
    if (line.size() == text.size()) return;
    endLine();
    breakLine();
    text.remove_prefix(line.size() + 1);
  }
}

/// Whether all that was typed is in. A tab may have become many blanks: then the caret has to rest.
bool EditedText::awaitKeys() {
  const double wait = services_.policy.typeKeyWait;
  const int64_t to = std::exchange(mayWiden_, false) ? std::numeric_limits<int64_t>::max() : place_;
  if (to != place_) awaitCaret(services_.reader, to, 4 * wait);
  return Base::within(4 * wait, services_.policy.typeKeyPoll,
                      [&] { return caretPlace(services_.reader).value_or(place_) >= place_; });
}

void EditedText::endLine() {
  if (!now_ || !awaitKeys() || !look() || !now_->behind.ends_with(behind_)) return now_.reset();
  const std::string_view more = std::string_view(now_->behind).substr(0, now_->behind.size() - behind_.size());
  const size_t count = Base::codePoints(more).size();
  if (count == 0 || more.find('\n') != more.npos) return;
  for (size_t i = 0; i < count; i++) services_.input.press({"forwarddelete", {}});
  const bool isGone = Base::within(services_.policy.typeKeyWait, services_.policy.typeKeyPoll,
                                   [&] { return !look() || now_->behind == behind_; });
  if (!isGone) now_.reset();
}

void EditedText::breakLine() {
  const std::string before = now_ ? now_->before + "\n" : "";
  const std::optional<std::string> mark = now_ ? caret(services_.reader) : std::nullopt;
  send_("\n");
  if (!now_) return;
  settle(services_.reader, mark, services_.policy.typeKeyWait);
  // One press may take back several blanks.
  for (size_t last = std::string::npos; look() && now_->before.starts_with(before) && now_->before.size() < last;) {
    last = now_->before.size();
    if (last == before.size()) return;
    const std::optional<std::string> here = caret(services_.reader);
    services_.input.press({"backspace", {}});
    settle(services_.reader, here, services_.policy.typeKeyWait);
  }
  now_.reset();
}

}  // namespace plim_host
