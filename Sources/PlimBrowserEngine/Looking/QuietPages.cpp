#include "PlimBrowserEngine/Looking/QuietPages.h"

#include "Base/Text/URL.h"

namespace PlimBrowserEngine {

void QuietPages::event(const Connection::Event& event) {
  if (event.method != "Page.frameNavigated") return;
  const Base::JSON* frame = event.params["frame"];
  const auto address = frame ? Base::URL::parse(frame->textAt("url").value_or("")) : std::nullopt;
  if (!address || !address->host || frame->textAt("parentId")) return;
  work_.start([this, session = event.session, id = frame->textAt("id").value_or(""), host = *address->host] {
    hide(session, id, host);
  });
}

void QuietPages::hide(const std::string& session, const std::string& frame, const std::string& host) {
  const std::string styles = styles_(host);
  if (styles.empty()) return;
  const std::optional<int64_t> world = tabs_.worldIn(session, frame);
  if (!world) return;  // another page has begun
  const std::string script = "{const sheet = new CSSStyleSheet(); sheet.replaceSync(" + Base::JSON(styles).encoded() +
                             "); document.adoptedStyleSheets.push(sheet)}";
  tabs_.evaluate(session, script, world);
}

}  // namespace PlimBrowserEngine
