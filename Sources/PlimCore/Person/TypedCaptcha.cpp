#include "PlimCore/Person/TypedCaptcha.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/Block.h"

namespace PlimCore::TypedCaptcha {
namespace {

bool isCandidate(const Seen& seen) {
  return seen.box.size() == 4 && seen.box[2] > 0 && seen.box[3] > 0 && named(seen.words);
}

/// Between the middles, squared.
double distance(const Seen& a, const Seen& b) {
  double x = a.box[0] + a.box[2] / 2 - b.box[0] - b.box[2] / 2;
  double y = a.box[1] + a.box[3] / 2 - b.box[1] - b.box[3] / 2;
  return x * x + y * y;
}

}  // namespace

std::span<const std::string_view> words() {
  static constexpr std::string_view all[] = {"captcha",   "보안문자", "보안 문자", "자동입력",
                                             "자동 입력", "자동등록", "securimage"};
  return all;
}

bool named(std::string_view text) {
  std::string lower = Base::nfc(Base::lower(text));
  return std::ranges::any_of(words(), [&](std::string_view word) { return lower.find(word) != std::string::npos; });
}

std::optional<Pair> pick(const std::vector<Seen>& fields, const std::vector<Seen>& pictures) {
  auto field =
      std::find_if(fields.begin(), fields.end(), [](const Seen& each) { return !each.filled && isCandidate(each); });
  if (field == fields.end()) return std::nullopt;
  const Seen* nearest = nullptr;
  for (const Seen& picture : pictures) {
    if (!isCandidate(picture)) continue;
    if (!nearest || distance(picture, *field) < distance(*nearest, *field)) nearest = &picture;
  }
  if (!nearest) return std::nullopt;
  return Pair{static_cast<size_t>(field - fields.begin()), static_cast<size_t>(nearest - pictures.data())};
}

PlimWords::Phrase question(const Block& block) {
  return PlimWords::phrase("plim 브라우저가 %@에서 그림 글자 입력(캡차)에 막혔어요. 그림의 글자를 아래 칸에 써 주세요.",
                           block.site());
}

const PlimWords::Phrase& note() {
  static const PlimWords::Phrase note = PlimWords::phrase(
      "%@를 누르면 페이지 칸에 넣어 드려요. 보내기는 에이전트가 해요. 그림을 누르면 에이전트 탭에 눌려요.",
      PlimWords::phrase("입력하기"));
  return note;
}

}  // namespace PlimCore::TypedCaptcha
