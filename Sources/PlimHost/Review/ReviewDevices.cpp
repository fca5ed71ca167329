#include "PlimHost/Review/ReviewDevices.h"

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/StandingTrouble.h"
#include "System/Crypto/P256.h"

namespace plim_host {
namespace {

void drop(const PlimCore::ReviewDevice& device, ReviewBook& book) {
  std::erase_if(book.devices, [&](const PlimCore::ReviewDevice& each) { return each.key == device.key; });
}

}  // namespace

BASE_FIELDS(ReviewBook) {
  field("key", it.key);
  field("devices", it.devices);
  field("seen", it.seen);
}

ReviewBook ReviewDevices::book() {
  Base::Monitor::Hold hold(monitor_);
  return read();
}

void ReviewDevices::add(const PlimCore::ReviewDevice& device) {
  Base::Monitor::Hold hold(monitor_);
  const Base::FileLock held = file_.lock();
  ReviewBook book = read();
  drop(device, book);
  book.devices.push_back(device);
  file_.write(book);
}

void ReviewDevices::remove(const PlimCore::ReviewDevice& device) {
  Base::Monitor::Hold hold(monitor_);
  const Base::FileLock held = file_.lock();
  ReviewBook book = read();
  drop(device, book);
  file_.write(book);
}

std::vector<PlimCore::ReviewDevice> ReviewDevices::linked() const { return file_.loadClosed(logStanding).devices; }

std::optional<PlimCore::ReviewRefusal> ReviewDevices::check(const PlimCore::ReviewSent& sent, int64_t now,
                                                            const PlimCore::Policy& policy) {
  Base::Monitor::Hold hold(monitor_);
  const Base::FileLock held = file_.lock();
  ReviewBook book = read();
  PlimCore::ReviewNonces seen = book.seen.value_or(PlimCore::ReviewNonces());
  const std::optional<PlimCore::ReviewRefusal> refusal = PlimCore::checkLetter(sent, now, seen, policy);
  book.seen = std::move(seen);
  if (!refusal) file_.write(book);
  return refusal;
}

void ReviewDevices::giveBack(const PlimCore::ReviewSent& sent) {
  Base::Monitor::Hold hold(monitor_);
  const Base::FileLock held = file_.lock();
  ReviewBook book = read();
  if (book.seen && book.seen->erase(sent.nonce)) file_.write(book);
}

ReviewBook ReviewDevices::read() const {
  if (std::optional<ReviewBook> book = file_.read()) return *book;
  ReviewBook book{{System::P256Key::make().raw()}, {}};
  file_.write(book);
  return book;
}

}  // namespace plim_host
