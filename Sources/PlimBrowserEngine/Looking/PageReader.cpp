#include "PlimBrowserEngine/Looking/PageReader.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimBrowserEngine/Looking/FrameDocuments.h"
#include "PlimBrowserEngine/Reading/PageRoles.h"
#include "PlimBrowserEngine/Scripts/Scripts.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using Base::JSON;
using PlimCore::TargetError;
using PlimCore::WebOrigin;

namespace {

constexpr double readingWait = 12;  // seconds for a page of any size
constexpr size_t manyElements = 20'000;
constexpr size_t mostAsked = 60;  // elements of a page's own making that are asked what they are

/// Of very large pages fewer readings are kept.
bool tooMany(const std::deque<KeptPage>& pages) {
  constexpr size_t most = 300'000, fewest = 4;
  size_t elements = 0;
  for (const KeptPage& each : pages) elements += each.elements->size();
  return elements > most && pages.size() > fewest;
}

/// The role that the browser's accessibility tree gives to an element; nothing for one that only holds others.
std::optional<SaidRole> roleIn(const JSON& answer) {
  const JSON* nodes = answer["nodes"];
  const JSON* node = nodes && nodes->array() && !nodes->array()->empty() ? &nodes->array()->front() : nullptr;
  if (!node || node->isTrue("ignored")) return std::nullopt;
  auto valueAt = [&](const JSON& json, std::string_view key) -> std::string {
    const JSON* member = json[key];
    const JSON* value = member ? (*member)["value"] : nullptr;
    if (value && value->boolean()) return *value->boolean() ? "true" : "false";
    return value && value->string() ? *value->string() : value && value->number() ? Base::text(*value->number()) : "";
  };
  SaidRole said{.role = Base::lower(valueAt(*node, "role")), .name = valueAt(*node, "name"), .value = {}, .state = {}};
  if (roleOf(said.role).empty()) return std::nullopt;
  if (const std::string value = valueAt(*node, "value"); !value.empty()) said.value = value;
  const JSON* properties = (*node)["properties"];
  std::vector<std::string> state;
  for (const JSON& each : properties && properties->array() ? *properties->array() : JSON::Array()) {
    const std::string name = each.textAt("name").value_or(""), value = valueAt(each, "value");
    if (name == "checked" || name == "pressed") said.value = value == "true" ? "1" : value == "mixed" ? "2" : "0";
    if (name == "disabled") said.disabled = value == "true";
    if (name == "selected") said.selected = value == "true";
    if (name == "expanded") state.push_back(value == "true" ? "expanded" : "collapsed");
    if (name == "required" && value == "true") state.push_back("required");
    if (name == "readonly" && value == "true") state.push_back("read-only");
  }
  said.state = Base::joined(state, " ");
  return said;
}

/// Whether there are words, a button or a field: more than the frame that a page fills later.
bool showsAnything(const PlimCore::AXNode& page) {
  constexpr std::string_view shown[] = {"AXStaticText", "AXHeading", "AXLink", "AXButton"};
  return std::ranges::any_of(page.children, [&](const PlimCore::AXNode& each) {
    return std::ranges::count(shown, each.role) > 0 || isTextField(each.role) || showsAnything(each);
  });
}

std::optional<WebOrigin> siteOf(std::string_view address) {
  const bool isWeb = address.starts_with("https://") || address.starts_with("http://");
  return isWeb ? WebOrigin::of(address) : std::nullopt;
}

/// For `signOf` in pages.
JSON signOf(const PageSign& sign) {
  constexpr std::string_view ways[] = {"label", "contents", "text"};
  JSON::Array row;
  for (uint32_t each : sign.row ? sign.row->own : std::vector<uint32_t>()) row.push_back(int64_t{each});
  return JSON{{"by", ways[static_cast<size_t>(sign.by)]},
              {"counts", sign.counts},
              {"up", int64_t{sign.up}},
              {"name", int64_t{sign.name}},
              {"row", std::move(row)}};
}

/// Of one role and name, on one site. What lies on another is never meant.
bool isLike(const PageElement& one, const PageElement& other) {
  if (one.likeness != other.likeness || !one.document || !other.document) return false;
  if (one.document == other.document || one.document->address == other.document->address) return true;
  const std::optional<WebOrigin> site = siteOf(one.document->address);
  return site && site == siteOf(other.document->address);
}

std::vector<PageElement> likesOf(const PageElement& element, const std::vector<PageElement>& page) {
  std::vector<PageElement> likes;
  std::ranges::copy_if(page, std::back_inserter(likes), [&](const PageElement& each) { return isLike(each, element); });
  return likes;
}

}  // namespace

std::optional<WebOrigin> PageObject::site() const { return siteOf(address); }

PageTree PageReader::tree(const std::string& tab, bool wantsDrawn) {
  const Tab it = tabs_.at(tab);
  const PageDocuments documents = documentsOf(tabs_, it);  // first: what comes meanwhile counts as another
  const JSON::Object wish = {{"computedStyles", PageTree::styles()}};
  std::vector<PagePart> parts;
  try {
    parts.push_back({it.session, tabs_.call(it.session, "DOMSnapshot.captureSnapshot", wish, readingWait), {}});
  } catch (const CallLate&) {
    throw PlimCore::AgentError("the page is too large or too busy to be read now; a screenshot may show what you need");
  }
  for (const auto& [target, frame] : it.frames) {
    try {
      const JSON owner = tabs_.call(frame.parent, "DOM.getFrameOwner", {{"frameId", target}});
      JSON snapshot = tabs_.call(frame.session, "DOMSnapshot.captureSnapshot", wish, readingWait);
      parts.push_back({frame.session, std::move(snapshot), {frame.parent, owner.wholeAt("backendNodeId").value_or(0)}});
    } catch (const CallRefused&) {
      // The frame has just gone.
    }
  }
  PageNode active;
  if (std::optional<PageObject> object = focused(tab)) active = nodeOf(*object);
  std::set<PageNode> secrets = it.secrets;
  secrets.insert(it.given.begin(), it.given.end());
  PageTree page = PageTree::read(parts, documents, active, secrets, {}, wantsDrawn);
  if (const SaidRoles said = ask(page.silent); !said.empty()) {
    page = PageTree::read(parts, documents, active, secrets, said, wantsDrawn);
  }
  std::erase_if(secrets, [&](const PageNode& each) { return it.given.contains(each); });
  tabs_.with(tab, [&](Tab& now) { now.secrets.merge(secrets); });
  if (page.elements.size() > manyElements) tookMuch_ = true;
  return page;
}

SaidRoles PageReader::ask(const std::vector<PageNode>& silent) {
  SaidRoles said;
  std::set<std::string> ready;
  for (const PageNode& each : silent | std::views::take(mostAsked)) {
    try {
      if (ready.insert(each.session).second) tabs_.call(each.session, "Accessibility.enable", {});
      const JSON answer = tabs_.call(each.session, "Accessibility.getPartialAXTree",
                                     {{"backendNodeId", each.number}, {"fetchRelatives", false}});
      if (auto role = roleIn(answer)) said.emplace(each, *std::move(role));
    } catch (const CallRefused&) {
      // It has just gone.
    }
  }
  return said;
}

bool PageReader::waitForViewer(const std::string& tab) {
  const Tab it = tabs_.at(tab);
  const std::optional<JSON> type = tabs_.evaluate(it.session, "document.contentType");
  if (!type || !type->string() || *type->string() != "application/pdf") return false;
  constexpr double patience = 3, step = 0.1;
  constexpr size_t few = 10;  // its buttons are more
  const Base::Clock& clock = Base::monotonicClock();
  for (const double until = clock.now() + patience; clock.now() < until && Base::pause(clock, step);) {
    if (tree(tab).elements.size() > few) break;
  }
  tabs_.note(tab,
             "this is a PDF: its words are in no outline. screenshot shows its pages, and its Download button saves "
             "it. What is filled into a form here is not saved: fill in the saved file");
  return true;
}

std::optional<bool> PageReader::waitForWords(const std::string& tab, bool isShown) {
  // Scripts see none of the words in a shadow tree: the outline is looked at again now and then.
  try {
    const JSON answer = tabs_.call(
        tabs_.at(tab).session, "Runtime.evaluate",
        {{"expression", called(Scripts::waitForWords, {isShown})}, {"awaitPromise", true}, {"returnByValue", true}});
    const JSON *result = answer["result"], *shows = result ? (*result)["value"] : nullptr;
    return shows ? shows->boolean() : std::nullopt;
  } catch (const CallRefused&) {
    return false;  // it has led to another page
  }
}

PlimCore::AXSnapshot PageReader::read(const std::string& tab) {
  PageTree page = tree(tab);
  constexpr size_t next = 3;  // elements of a page that shows next to nothing
  bool isDrawn = page.elements.size() > next;
  if (!isDrawn && waitForViewer(tab)) {
    page = tree(tab);
    isDrawn = true;
  }
  constexpr int most = 25;  // looks: a page that loads itself again and again may begin anew with each
  for (int looks = 0; !isDrawn && looks < most; looks++) {
    const std::optional<bool> shows = waitForWords(tab, showsAnything(page.root));
    if (!shows) break;
    page = tree(tab);
    isDrawn = *shows;
  }
  PlimCore::AXSnapshot snapshot;
  snapshot.id = std::string(PlimCore::PlimBrowser::snapshotPrefix) + std::to_string(PlimCore::IDRun::shared().next());
  snapshot.app = "plim browser";
  snapshot.bundleID = PlimCore::PlimBrowser::app(tab);
  snapshot.root = std::move(page.root);
  snapshot.truncated = page.truncated;
  snapshot.title = std::move(page.title);
  tabs_.with(tab, [&](Tab& it) {
    snapshot.loading = it.loading;
    if (auto address = Base::URL::parse(it.url)) snapshot.site = address->host;
    it.pages.push_back({snapshot.id, std::make_shared<const std::vector<PageElement>>(std::move(page.elements))});
    while (it.pages.size() > static_cast<size_t>(policy_.agentSnapshotsKept) || tooMany(it.pages)) it.pages.pop_front();
  });
  return snapshot;
}

void PageReader::forget(const std::string& snapshot) {
  auto its = [&](const KeptPage& page) { return page.snapshot == snapshot; };
  const auto tab = tabs_.find([&](const Tab& it) { return std::ranges::any_of(it.pages, its); });
  if (tab) tabs_.with(*tab, [&](Tab& it) { std::erase_if(it.pages, its); });
}

PageReader::Kept PageReader::kept(const std::string& element) {
  const std::optional<PlimCore::ElementID> id = PlimCore::ElementID::parse(element);
  if (!id) throw TargetError(TargetError::Kind::notFound, element + " is not an element id");
  std::optional<Kept> found;
  const auto tab = tabs_.find([&](const Tab& it) {
    auto page = std::ranges::find(it.pages, id->snapshot, &KeptPage::snapshot);
    if (page == it.pages.end()) return false;
    const auto handle = static_cast<size_t>(id->handle);
    if (id->handle < 1 || handle > page->elements->size()) return true;
    found = Kept{it.id, page->elements, handle - 1};
    return true;
  });
  if (!tab) {
    throw TargetError(TargetError::Kind::stale, PlimCore::IDRun::shared().gone(id->snapshot, "snapshot", ""));
  }
  if (!found) throw TargetError(TargetError::Kind::notFound, fmt::format("{} has no e{}", id->snapshot, id->handle));
  return *found;
}

std::string PageReader::tabOf(const std::string& element) { return kept(element).tab; }

std::optional<PageObject> PageReader::named(const PageNode& node, std::optional<int64_t> world) {
  JSON::Object wish = {{"backendNodeId", node.number}};
  if (world) wish["executionContextId"] = *world;
  const JSON answer = tabs_.call(node.session, "DOM.resolveNode", std::move(wish));
  const JSON* object = answer["object"];
  const std::optional<std::string> id = object ? object->textAt("objectId") : std::nullopt;
  return id ? std::optional(PageObject{node.session, *id, {}}) : std::nullopt;
}

std::optional<PageReader::Found> PageReader::resolved(const std::string& tab, const PageElement& element,
                                                      Differs* before) {
  if (!element.document) return std::nullopt;
  const PageNode& node = element.node;
  try {
    std::optional<PageObject> object = named(node);
    if (!object) return std::nullopt;
    JSON sign = signOf(element.sign);
    const JSON now = run(*object, Scripts::signNow, {sign});
    const bool saysStill = now["name"] && *now["name"] == *sign["name"] && *now["row"] == *sign["row"];
    if (!now.object()) return std::nullopt;
    if (!saysStill) {
      const Differs says = std::pair(node, now);
      if (!before || std::exchange(*before, says) != says) return std::nullopt;
    }
    // Last: a page that has come meanwhile may have given its number to another element.
    const auto document = documentIn(tabs_, tabs_.at(tab), node.session, element.document->frame);
    if (!document || document->loader != element.document->loader) return std::nullopt;
    JSON::Object kept = *sign.object();
    kept["name"] = *now["name"];
    kept["row"] = *now["row"];
    object->address = document->address;
    return Found{tab, *std::move(object), node, std::move(kept), element.document->frame};
  } catch (const CallRefused&) {
    return std::nullopt;
  }
}

std::optional<PageObject> PageReader::object(const PageNode& node) {
  try {
    const std::optional<PageObject> its = named(node);
    return its && run(*its, "function() { return this.isConnected }") == JSON(true) ? its : std::nullopt;
  } catch (const CallRefused&) {
    return std::nullopt;
  }
}

std::optional<PageObject> PageReader::apart(const Found& element) {
  try {
    const std::optional<int64_t> world = tabs_.worldIn(element.node.session, element.frame);
    return world ? named(element.node, world) : std::nullopt;
  } catch (const CallRefused&) {
    return std::nullopt;
  }
}

std::optional<PageElement> PageReader::again(const Kept& lost) {
  const PageElement& element = lost.element();
  const std::vector<PageElement> then = likesOf(element, *lost.page), likes = likesOf(element, tree(lost.tab).elements);
  const auto at = static_cast<size_t>(std::ranges::find(then, element.place, &PageElement::place) - then.begin());
  const std::shared_ptr<const PageRow>& row = element.sign.row;
  auto saysIt = [&](const PageElement& each) { return !row || (each.sign.row && each.sign.row->says(*row)); };
  // One of several that say the same is known by its place among them.
  const auto before = std::ranges::count_if(then, saysIt), now = std::ranges::count_if(likes, saysIt);
  if (now > 0 && now == before) {
    auto left = std::count_if(then.begin(), then.begin() + static_cast<ptrdiff_t>(at), saysIt);
    return *std::ranges::find_if(likes, [&](const PageElement& each) { return saysIt(each) && left-- == 0; });
  }
  // In a list that stands still only this row has changed, as by the agent's last step.
  auto isCalledLikeBefore = [&](size_t i) {
    const auto &was = then[i].sign.row, &is = likes[i].sign.row;
    return was && is && is->isCalledLike(*was);
  };
  const size_t last = then.size() - 1;
  const bool standsStill = row && last > 0 && likes.size() == then.size() && isCalledLikeBefore(at) &&
                           (at == 0 || isCalledLikeBefore(at - 1)) && (at == last || isCalledLikeBefore(at + 1));
  return standsStill ? std::optional(likes[at]) : std::nullopt;
}

PageReader::Found PageReader::find(const std::string& element) {
  Kept its = kept(element);
  std::optional<Found> found = resolved(its.tab, its.element(), nullptr);
  Differs differs;
  constexpr int tries = 5;  // a page may draw itself again and again
  for (int i = 0; !found && i < tries; i++) {
    const std::optional<PageElement> now = again(its);
    if (!now) break;
    found = resolved(its.tab, *now, &differs);
  }
  if (!found) throw TargetError(TargetError::Kind::stale, element + " is gone");
  return *std::move(found);
}

namespace {

JSON::Array asArguments(JSON::Array values) {
  JSON::Array given;
  for (JSON& each : values) given.push_back(JSON{{"value", std::move(each)}});
  return given;
}

}  // namespace

std::optional<PageNode> PageReader::other(const PageObject& object, std::string_view function, JSON::Array arguments) {
  const JSON answer = tabs_.call(
      object.session, "Runtime.callFunctionOn",
      {{"objectId", object.id}, {"functionDeclaration", function}, {"arguments", asArguments(std::move(arguments))}});
  const JSON* result = answer["result"];
  const std::optional<std::string> id = result ? result->textAt("objectId") : std::nullopt;
  return id ? std::optional(nodeOf({object.session, *id, {}})) : std::nullopt;
}

JSON PageReader::run(const PageObject& object, std::string_view function, JSON::Array arguments) {
  const JSON answer = tabs_.call(object.session, "Runtime.callFunctionOn",
                                 {{"objectId", object.id},
                                  {"functionDeclaration", function},
                                  {"arguments", asArguments(std::move(arguments))},
                                  {"returnByValue", true},
                                  {"awaitPromise", true},
                                  {"userGesture", true}});
  if (answer["exceptionDetails"])
    throw PlimCore::BrowserRefused("the page's own scripts stood in the way; observe again, then retry");
  const JSON* result = answer["result"];
  const JSON* value = result ? (*result)["value"] : nullptr;
  return value ? *value : JSON();
}

PageNode PageReader::nodeOf(const PageObject& object) {
  const JSON answer = tabs_.call(object.session, "DOM.describeNode", {{"objectId", object.id}});
  const JSON* node = answer["node"];
  return {object.session, node ? node->wholeAt("backendNodeId").value_or(0) : 0};
}

std::string PageReader::frameOf(const PageObject& object) {
  constexpr std::string_view root = "function() { return (this.ownerDocument || this).documentElement }";
  const JSON answer =
      tabs_.call(object.session, "Runtime.callFunctionOn", {{"objectId", object.id}, {"functionDeclaration", root}});
  const JSON* result = answer["result"];
  const std::string id = result ? result->textAt("objectId").value_or("") : "";
  const JSON seen = tabs_.call(object.session, "DOM.describeNode", {{"objectId", id}});
  const JSON* node = seen["node"];  // of a document's root the browser tells its frame
  return node ? node->textAt("frameId").value_or("") : "";
}

std::optional<PageObject> PageReader::holderOf(const std::string& session, const std::string& frame) {
  try {
    const JSON owner = tabs_.call(session, "DOM.getFrameOwner", {{"frameId", frame}});
    const JSON found =
        tabs_.call(session, "DOM.resolveNode", {{"backendNodeId", owner.wholeAt("backendNodeId").value_or(0)}});
    const JSON* object = found["object"];
    const std::optional<std::string> id = object ? object->textAt("objectId") : std::nullopt;
    return id ? std::optional(PageObject{session, *id, {}}) : std::nullopt;
  } catch (const CallRefused&) {
    return std::nullopt;
  }
}

std::optional<PageObject> PageReader::focused(const std::string& tab) {
  const Tab it = tabs_.at(tab);
  auto objectOf = [](const JSON& answer) {
    const JSON* result = answer["result"];
    return result ? result->textAt("objectId") : std::nullopt;
  };
  auto activeIn = [&](const std::string& session) {
    return objectOf(tabs_.call(session, "Runtime.evaluate", {{"expression", "document.activeElement"}}));
  };
  try {
    std::optional<std::string> active = activeIn(it.session);
    if (!active) return std::nullopt;
    PageObject now = {it.session, *active, {}};
    std::string frame = it.target;
    auto there = [&] {
      const auto document = documentIn(tabs_, it, now.session, frame);
      if (document) now.address = document->address;
      return document ? std::optional(now) : std::nullopt;
    };
    constexpr int deepest = 20;
    for (int depth = 0; depth < deepest; depth++) {
      const JSON answer =
          tabs_.call(now.session, "DOM.describeNode", {{"objectId", now.id}, {"depth", 1}, {"pierce", true}});
      const JSON* node = answer["node"];
      if (!node) break;
      const std::string name = Base::upper(node->textAt("nodeName").value_or(""));
      if (name == "BODY" || name == "HTML") {
        // Some editors are a frame of which the whole page is edited.
        const bool isEditor = run(now, "function() { return this.isContentEditable }").boolean() == true;
        return isEditor ? there() : std::nullopt;
      }
      const JSON* inner = (*node)["contentDocument"];
      const JSON* shadows = (*node)["shadowRoots"];
      const JSON* shadow =
          shadows && shadows->array() && !shadows->array()->empty() ? &shadows->array()->front() : nullptr;
      if (!inner && shadow) {
        inner = shadow;
        if (inner->textAt("shadowRootType") == "user-agent") break;
      }
      if (inner) {
        const JSON root = tabs_.call(now.session, "DOM.resolveNode",
                                     {{"backendNodeId", inner->wholeAt("backendNodeId").value_or(0)}});
        const JSON* object = root["object"];
        const std::string id = object ? object->textAt("objectId").value_or("") : "";
        active = objectOf(
            tabs_.call(now.session, "Runtime.callFunctionOn",
                       {{"objectId", id}, {"functionDeclaration", "function() { return this.activeElement }"}}));
        if (!active) break;
        now.id = *active;
        if (inner != shadow) frame = node->textAt("frameId").value_or("");
        continue;
      }
      auto apart = it.frames.find(node->textAt("frameId").value_or(""));
      if (apart == it.frames.end()) break;
      active = activeIn(apart->second.session);
      if (!active) break;
      now.session = apart->second.session;
      now.id = *active;
      frame = apart->first;
    }
    return there();
  } catch (const CallRefused&) {
    return std::nullopt;  // the page has just changed
  }
}

std::string PageReader::address(const std::string& tab) {
  const Tab it = tabs_.at(tab);
  const auto document = documentIn(tabs_, it, it.session, it.target);
  return document ? document->address : "";
}

std::optional<PageObject> PageReader::waiting(const std::string& tab) {
  const Tab it = tabs_.at(tab);
  if (!it.chooser) return std::nullopt;
  try {
    std::optional<PageObject> field = named({it.session, *it.chooser});
    const auto document = field ? documentIn(tabs_, it, it.session, frameOf(*field)) : nullptr;
    if (!document) return std::nullopt;
    field->address = document->address;
    return field;
  } catch (const CallRefused&) {
    return std::nullopt;
  }
}

std::optional<PlimCore::AXNode> PageReader::describe(const std::string& tab, const PageObject& object) {
  const JSON seen = run(object, Scripts::portrait);
  const JSON* attributes = seen["attributes"];
  if (!attributes || !attributes->array()) return std::nullopt;
  // A snapshot of one element reads as those of whole pages do.
  JSON::Array strings, pairs;
  auto textID = [&](const std::string& text) {
    strings.push_back(text);
    return static_cast<int64_t>(strings.size() - 1);
  };
  for (const JSON& pair : *attributes->array()) {
    for (const JSON& each : pair.array() ? *pair.array() : JSON::Array()) {
      pairs.push_back(textID(each.string() ? *each.string() : ""));
    }
  }
  const PageNode name = nodeOf(object);
  const int64_t nodeName = textID(seen.textAt("name").value_or("")), text = textID(seen.textAt("text").value_or("")),
                block = textID("block"), shown = textID("visible");
  const std::optional<std::string> value = seen.textAt("value");
  JSON::Object nodes = {{"parentIndex", JSON::Array{-1, 0, 1}},
                        {"nodeType", JSON::Array{9, 1, 3}},
                        {"nodeName", JSON::Array{-1, nodeName, -1}},
                        {"nodeValue", JSON::Array{-1, -1, text}},
                        {"backendNodeId", JSON::Array{0, name.number, 0}},
                        {"attributes", JSON::Array{JSON::Array{}, std::move(pairs), JSON::Array{}}}};
  if (value) nodes["inputValue"] = JSON{{"index", JSON::Array{1}}, {"value", JSON::Array{textID(*value)}}};
  if (seen.isTrue("checked")) nodes["inputChecked"] = JSON{{"index", JSON::Array{1}}};
  const int64_t kept = textID("preserve");
  const JSON::Array box = {0, 0, 100, 20}, look = {shown, -1, -1, shown, block, -1, -1, kept};
  const JSON layout = {
      {"nodeIndex", JSON::Array{1, 2}}, {"styles", JSON::Array{look, look}}, {"bounds", JSON::Array{box, box}}};
  const JSON snapshot = {{"documents", JSON::Array{JSON{{"nodes", std::move(nodes)}, {"layout", layout}}}},
                         {"strings", std::move(strings)}};
  const Tab its = tabs_.at(tab);
  std::set<PageNode> secrets = its.secrets;
  if (seen.isTrue("secret") || its.given.contains(name)) secrets.insert(name);
  PageTree page = PageTree::read({{object.session, snapshot, {}}}, {}, name, secrets);
  if (page.root.children.empty()) return std::nullopt;
  PlimCore::AXNode node = std::move(page.root.children.front());
  node.frame.reset();
  if (value && node.role == "AXSecureTextField") {
    // How much it holds may be told, not what.
    node.value = value->empty() ? "" : "•";
  }
  return node;
}

}  // namespace PlimBrowserEngine
