#include "PlimBrowserEngine/Scripts/Scripts.h"

#include "Fakes/BrowserBench.h"

namespace {

using ScriptsTest = BrowserBench::PrivateBrowserTest;

TEST_F(ScriptsTest, AreWhatTheBrowserUnderstands) {
  Base::JSON::Array all = {"function() { return }}"};
  for (const std::string_view each : PlimBrowserEngine::Scripts::all) all.emplace_back(each);
  serve("/scripts", Base::JSON(all).encoded());
  show(R"html(<p id=p>…</p><script>fetch('/scripts').then(it => it.json()).then(all => {
    const wrong = all.map(each => {
      try { new Function('return (' + each + ')') } catch (error) { return each.split('\n')[0] + ' ' + error }
    }).filter(each => each);
    p.textContent = all.length + ' looked at: ' + wrong.join('; ');
  })</script>)html");
  EXPECT_THAT(outline(), testing::HasSubstr(std::to_string(all.size()) +
                                            " looked at: function() { return }} SyntaxError: Unexpected token '}'\""));
}

}  // namespace
