#include "PlimHost/Review/ReviewLetters.h"

#include <algorithm>

#include "PlimReview/ReviewSeal.h"

namespace plim_host {

using PlimCore::ReviewRefusal;
using PlimCore::ReviewRefused;

namespace {

/// Whatever fails in reading what a device sent counts as one refusal, and the device learns no more.
template <class Read>
auto unsealing(Read read) {
  try {
    return read();
  } catch (const std::runtime_error&) {
    throw ReviewRefused(ReviewRefusal::unsealed);
  }
}

}  // namespace

std::string ReviewLetters::take(const std::string& request) { return Base::toJSON(receipt(request)).encoded(); }

PlimCore::ReviewReceipt ReviewLetters::receipt(const std::string& request) {
  try {
    return {.id = open(request)};
  } catch (const ReviewRefused& refused) {
    services_.log(std::string("review: a letter refused, ") + refused.what());
    return {.refused = refused.what()};
  } catch (const std::exception& error) {
    services_.log(std::string("review: a letter not read: ") + error.what());
    return {.refused = "the computer could not read its devices"};
  }
}

std::string ReviewLetters::open(const std::string& request) {
  const auto letter = unsealing([&] { return Base::fromJSON<PlimCore::ReviewLetter>(Base::JSON::parse(request)); });
  const ReviewBook book = services_.devices.book();
  const auto device = std::ranges::find(book.devices, letter.from, &PlimCore::ReviewDevice::key);
  if (device == book.devices.end()) throw ReviewRefused(ReviewRefusal::notPaired);

  const auto mine = System::P256Key::fromRaw(book.key.bytes);
  const auto sent = unsealing([&] {
    const std::string key = PlimReview::ReviewSeal::letterKey(mine, device->key.bytes);
    return PlimReview::ReviewSeal::open<PlimCore::ReviewSent>(letter.box.bytes, key);
  });
  const auto now = static_cast<int64_t>(services_.wall.since1970());
  if (std::optional<ReviewRefusal> refusal = services_.devices.check(sent, now, services_.policy))
    throw ReviewRefused(*refusal);
  const std::optional<std::string> id = file(sent, device->device);
  if (!id) throw ReviewRefused(ReviewRefusal::empty);
  return *id;
}

std::optional<std::string> ReviewLetters::file(const PlimCore::ReviewSent& sent, const std::string& device) {
  try {
    return services_.comments.add(sent.drop, device);
  } catch (const std::exception&) {  // the log has it
    services_.devices.giveBack(sent);
    throw ReviewRefused(ReviewRefusal::notKept);
  }
}

}  // namespace plim_host
