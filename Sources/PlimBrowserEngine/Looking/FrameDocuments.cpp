#include "PlimBrowserEngine/Looking/FrameDocuments.h"

namespace PlimBrowserEngine {
namespace {

struct Shown : Tabs::Frame {
  std::string session;
};
using Frames = std::map<std::string, Shown, std::less<>>;

/// False when the session has just gone.
bool add(Tabs& tabs, const std::string& session, Frames& frames) {
  try {
    for (Tabs::Frame& each : tabs.frames(session)) {
      const std::string id = each.id;
      frames[id] = {std::move(each), session};
    }
    return true;
  } catch (const CallRefused&) {
    return false;
  }
}

constexpr std::string_view written = "about:srcdoc";  // by the page around it

/// A frame without an address of its own has that of the page around it. An empty one that runs apart from that page
/// was emptied by another site, and is that site's.
std::string addressOf(const Frames& frames, const std::string& id) {
  constexpr int deepest = 20;
  auto at = frames.find(id);
  for (int depth = 0; at != frames.end() && at->second.url.starts_with("about:") && depth < deepest; depth++) {
    const auto around = frames.find(at->second.parent);
    if (around == frames.end()) break;
    if (around->second.session != at->second.session && at->second.url != written) break;
    at = around;
  }
  return at == frames.end() ? "" : at->second.url;
}

std::shared_ptr<const PageDocument> documentOf(const Frames& frames, const std::string& id) {
  const auto its = frames.find(id);
  if (its == frames.end()) return nullptr;
  return std::make_shared<const PageDocument>(PageDocument{id, its->second.loader, addressOf(frames, id)});
}

}  // namespace

PageDocuments documentsOf(Tabs& tabs, const Tab& tab) {
  Frames frames;
  add(tabs, tab.session, frames);
  for (const auto& [target, frame] : tab.frames) add(tabs, frame.session, frames);
  PageDocuments documents;
  for (const auto& [id, frame] : frames) documents[id] = documentOf(frames, id);
  return documents;
}

std::shared_ptr<const PageDocument> documentIn(Tabs& tabs, const Tab& tab, const std::string& session,
                                               const std::string& frame) {
  Frames frames;
  std::string at = session;
  while (add(tabs, at, frames)) {
    const auto root = std::ranges::find_if(
        tab.frames, [&](const auto& each) { return each.second.session == at && frames.contains(each.first); });
    if (root == tab.frames.end() || frames[root->first].url != written) break;
    at = root->second.parent;
  }
  return documentOf(frames, frame);
}

}  // namespace PlimBrowserEngine
