#include "PlimHost/Reach/RelayUsage.h"

#include <fmt/format.h>

#include "Base/Time/Calendar.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {
namespace {

Base::JSONFile<RelayUsage::Months> monthsFile() { return PlimCore::PlimFolder::file<RelayUsage::Months>("relay.json"); }

}  // namespace

BASE_FIELDS(RelayUsage::Month) {
  field("fromCloudflare", it.fromCloudflare);
  field("toCloudflare", it.toCloudflare);
}

std::string RelayUsage::monthOf(Base::Date date) {
  const Base::CalendarTime time = Base::CalendarTime::of(date);
  return fmt::format("{:04}-{:02}", time.year, time.month);
}

std::string RelayUsage::size(int64_t bytes) {
  const auto count = static_cast<double>(bytes);
  if (count >= 1e9) return fmt::format("{:.2f} GB", count / 1e9);
  if (count < 1e6) return fmt::format("{:.0f} KB", count / 1e3);
  return fmt::format("{:.1f} MB", count / 1e6);
}

RelayUsage::Month RelayUsage::add(int64_t fromServer, int64_t toServer, Base::Date date) const {
  Months months;
  try {
    months = monthsFile().read().value_or(Months());
  } catch (const std::exception& problem) {
    log_(std::string("relay.json: ") + problem.what() + "; not written over until it is fixed");
    return {fromServer, toServer};
  }
  Month& month = months[monthOf(date)];
  month.fromCloudflare += fromServer;
  month.toCloudflare += toServer;
  try {
    monthsFile().write(months);
  } catch (const std::exception& problem) {
    log_(std::string("relay.json: ") + problem.what());
  }
  return month;
}

void RelayUsage::used(int64_t fromServer, int64_t toServer) {
  worker_.post([=, this] {
    const Month month = add(fromServer, toServer, Base::Date::now());
    if (fromServer + toServer < policy_.relayLogBytes) return;
    log_("relay: last minute " + size(fromServer) + " from the relay, " + size(toServer) + " to it; this month " +
         size(month.fromCloudflare) + " from, " + size(month.toCloudflare) + " to it");
  });
}

int RelayUsage::command(const std::vector<std::string>&) {
  Months months;
  try {
    months = monthsFile().read().value_or(Months());
  } catch (const std::exception& problem) {
    fmt::print("relay.json cannot be read: {}\n", problem.what());
    return 1;
  }
  if (months.empty()) fmt::print("The relay has carried nothing yet.\n");
  for (const auto& [name, month] : months) {
    fmt::print("{}  {} from the relay, {} to it\n", name, size(month.fromCloudflare), size(month.toCloudflare));
  }
  return 0;
}

}  // namespace plim_host
