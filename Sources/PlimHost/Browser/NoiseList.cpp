#include "PlimHost/Browser/NoiseList.h"

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {
namespace {

constexpr std::string_view header = "[Adblock";

/// Missing when it cannot be read as text.
std::optional<std::string> textIn(const Base::Path& file) {
  try {
    std::optional<std::string> text = Base::readFile(file);
    return text && Base::isValidUTF8(*text) ? text : std::nullopt;
  } catch (const Base::FileError&) {
    return std::nullopt;
  }
}

}  // namespace

NoiseList::NoiseList(const Base::Path& folder, Services services)
    : services_(std::move(services)), file_(folder / "easylist.txt") {
  if (std::optional<std::string> text = textIn(file_)) use(*text, file_.string());
  if (isOld() && Base::URL::parse(services_.policy.noiseListURL)) {
    fetching_ = Base::Task("plim.noise", [this] { fetch(); });
  }
}

std::shared_ptr<const PlimCore::HidingRules> NoiseList::rules() const {
  Base::Monitor::Hold hold(monitor_);
  return rules_;
}

bool NoiseList::isOld() const {
  const std::optional<Base::Date> changed = Base::changeDate(file_);
  return !changed || services_.wall.since1970() - changed->since1970 > services_.policy.noiseListMaxAge;
}

void NoiseList::use(const std::string& text, const std::string& source) {
  const auto rules = std::make_shared<const PlimCore::HidingRules>(text);
  {
    Base::Monitor::Hold hold(monitor_);
    rules_ = rules;
  }
  services_.log("noise: " + std::to_string(rules->generic.size()) + " rules for every site, " +
                std::to_string(rules->site.size()) + " sites (" + source + ")");
}

void NoiseList::fetch() {
  const std::string& address = services_.policy.noiseListURL;
  try {
    const System::HTTPS::Response answer = services_.web.send({.url = address, .followsRedirects = true});
    if (answer.status != 200 || !answer.body.starts_with(header) || !Base::isValidUTF8(answer.body)) {
      throw System::HTTPS::Error("The answer is no filter list.");
    }
    Base::makeFolders(file_.parent_path());
    Base::writeFile(file_, answer.body, mode_t{0644});
    use(answer.body, address);
  } catch (const std::exception& error) {
    services_.log("noise: could not fetch " + address + ": " + error.what() +
                  "; the copy on disk, if any, stays in use");
  }
}

}  // namespace plim_host
