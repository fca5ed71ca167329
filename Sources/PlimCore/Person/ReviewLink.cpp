#include "PlimCore/Person/ReviewLink.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

constexpr std::string_view seedLabel = "plim review ";
static_assert(seedLabel.size() == 12);

bool isASCIIDigit(char32_t point) { return point >= U'0' && point <= U'9'; }

}  // namespace

ReviewCode ReviewCode::drawn(const std::function<int()>& digit) {
  ReviewCode code;
  while (code.text.size() < digits) code.text += static_cast<char>('0' + digit());
  return code;
}

ReviewCode ReviewCode::drawn() {
  return drawn([] {
    uint64_t number = Base::randomNumber();
    while (number >= UINT64_MAX / 10 * 10) number = Base::randomNumber();  // else low digits would come more often
    return static_cast<int>(number % 10);
  });
}

std::optional<ReviewCode> ReviewCode::typed(std::string_view text) {
  ReviewCode code;
  for (size_t at = 0; at < text.size();) {
    char32_t point = Base::nextCodePoint(text, at);
    if (isASCIIDigit(point)) {
      code.text += static_cast<char>(point);
    } else if (!Base::isDigit(point) && !Base::isWhiteSpace(point) && point != U'-') {
      return std::nullopt;
    }
  }
  return code.text.size() == digits ? std::optional(code) : std::nullopt;
}

std::string ReviewCode::shown() const { return text.substr(0, 4) + " " + text.substr(4); }

std::string ReviewCode::seed() const { return std::string(seedLabel) + text; }

BASE_FIELDS(ReviewInvite) {
  field("host", it.host);
  field("mac", it.mac);
  field("name", it.name);
}

BASE_FIELDS(ReviewHello) {
  field("device", it.device);
  field("app", it.app);
  field("key", it.key);
}

BASE_FIELDS(ReviewLetter) {
  field("from", it.from);
  field("box", it.box);
}

BASE_FIELDS(ReviewSent) {
  field("drop", it.drop);
  field("at", it.at);
  field("nonce", it.nonce);
}

BASE_FIELDS(ReviewReceipt) {
  field("id", it.id);
  field("refused", it.refused);
}

BASE_FIELDS(ReviewDevice) {
  field("key", it.key);
  field("device", it.device);
  field("app", it.app);
  field("at", it.at);
}

std::optional<ReviewRefusal> checkLetter(const ReviewSent& sent, int64_t now, ReviewNonces& seen,
                                         const CorePolicy& policy) {
  const auto window = static_cast<int64_t>(policy.reviewLetterAge);
  if (sent.at < now - window || sent.at > now + window) return ReviewRefusal::stale;
  std::erase_if(seen, [&](const auto& each) { return each.second < now; });
  // A letter from a clock that runs ahead stays fresh for longer than the window.
  const bool isNew = seen.emplace(sent.nonce, std::max(now, sent.at) + window).second;
  return isNew ? std::nullopt : std::optional(ReviewRefusal::again);
}

}  // namespace PlimCore
