#include "PlimHost/Reports/ReportLine.h"

#include "Base/Text/URL.h"

namespace plim_host {

using System::HTTPS::Error;

void ReportLine::check(const std::string& url) {
  const std::optional<Base::URL> parts = Base::URL::parse(url);
  if (!parts || !parts->host || parts->host->empty()) throw Error("the address " + url + " is not a URL");
  if (!Base::isSetUp(url)) throw Error(*parts->host + " is not set up");
  const bool isHidden = parts->scheme == "https" || (parts->scheme == "http" && Base::isThisMachine(*parts->host));
  if (!isHidden) throw Error(url + " must be https: the key would go in the clear");
}

System::HTTPS::Response ReportLine::post(const Report& report, const PlimCore::BearerKey& key) const {
  check(report.url);
  System::HTTPS::Request request{.method = "POST",
                                 .url = report.url,
                                 .headers = {{"Authorization", key.header()}},
                                 .body = report.body,
                                 .seconds = report.seconds};
  if (!report.body.empty()) request.headers.emplace_back("Content-Type", "application/json");
  return web.send(request);
}

}  // namespace plim_host
