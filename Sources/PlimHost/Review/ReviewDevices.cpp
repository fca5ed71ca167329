#include "PlimHost/Review/ReviewDevices.h"

#include "System/Crypto/P256.h"

namespace plim_host {

BASE_FIELDS(ReviewBook) {
  field("key", it.key);
  field("devices", it.devices);
}

ReviewBook ReviewDevices::book() {
  std::lock_guard hold(lock_);
  return read();
}

void ReviewDevices::add(const PlimCore::ReviewDevice& device) {
  std::lock_guard hold(lock_);
  ReviewBook book = read();
  std::erase_if(book.devices, [&](const PlimCore::ReviewDevice& each) { return each.key == device.key; });
  book.devices.push_back(device);
  file_.write(book);
}

ReviewBook ReviewDevices::read() const {
  if (std::optional<ReviewBook> book = file_.read()) return *book;
  ReviewBook book{{System::P256Key::make().raw()}, {}};
  file_.write(book);
  return book;
}

}  // namespace plim_host
