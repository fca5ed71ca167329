#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Person/PinComment.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Records/AgentRuns.h"
#include "PlimProtocol/History/HistoryView.h"

namespace PlimCore {
struct Policy;
}

/// The person's records as one list: what agents did, what was asked and answered, comments and needs.
namespace plim_host::HistoryBook {

/// Each newest first.
struct Logs {
  std::vector<PlimCore::AgentDeed> deeds;
  std::vector<PlimCore::CardAnswer> cards;
  std::vector<PlimCore::PinComment> comments;
  std::vector<PlimCore::PlimNeed> needs;
};

using Item = std::variant<PlimCore::AgentRun, PlimCore::CardAnswer, PlimCore::PinComment, PlimCore::PlimNeed>;

/// Whom and when it is built for.
struct Reader {
  const PlimCore::Policy& policy;
  double now = 0;                                                         ///< seconds since 1970
  std::function<std::optional<std::string>(const std::string&)> picture;  ///< the bytes of a comment's picture
  PlimWords::Lang lang = PlimWords::Lang::ko;
};

PlimProtocol::HistoryView view(const Logs& logs, const PlimProtocol::HistoryAsk& ask, const Reader& reader);

/// Everything, newest first.
std::vector<Item> items(const Logs& logs, const PlimCore::Policy& policy);
std::string idOf(const Item& item);
std::set<PlimProtocol::HistoryFilter> filtersOf(const Item& item);
PlimProtocol::HistoryEntry entry(const Item& item, const Reader& reader);
PlimProtocol::HistoryDetail detail(const Item& item, const Reader& reader);

// For both.

PlimProtocol::HistoryMark markOf(const PlimCore::CardAnswer& card, PlimWords::Lang lang);
/// Where a comment was left; missing when that is not known.
std::optional<std::string> placeOf(const PlimCore::PinComment& comment);

}  // namespace plim_host::HistoryBook
