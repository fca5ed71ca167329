#include "PlimDevice/Reach/NetworkWatch.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimLink/PortMapper.h"
#include "System/Net/Listener.h"

namespace PlimLink {

std::string networkPath() {
  std::vector<std::string> names, gateways;
  for (const auto& each : System::LocalAddresses::interfaces()) {
    if (std::ranges::find(names, each.name) != names.end()) continue;
    names.push_back(each.name);
    if (auto gateway = PortMapper::gatewayOf(each.name)) gateways.push_back(*gateway);
  }
  return std::string(names.empty() ? "unsatisfied" : "satisfied") + " [" + Base::joined(names, ",") + "] via [" +
         Base::joined(gateways, ",") + "]";
}

NetworkWatch::NetworkWatch(std::function<void(const std::string&)> onChange) : onChange_(std::move(onChange)) {
  seen_.changed(networkPath());
  loop_.post([this] { loop_.watch(news_.descriptor(), [this] { look(); }); });
}

void NetworkWatch::look() {
  news_.forget();
  const std::string path = networkPath();
  if (seen_.changed(path)) onChange_(path);
}

bool mayUseLocalNetwork() {
  try {
    const System::Listener listener("0.0.0.0", 0);
    return true;
  } catch (const System::NetError&) {
    return false;
  }
}

}  // namespace PlimLink
