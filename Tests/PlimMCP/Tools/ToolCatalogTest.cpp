#include "PlimMCP/Tools/ToolCatalog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "PlimMCP/Dispatch/ToolTable.h"

using namespace PlimMCP;

namespace {

const ToolDefinition& tool(std::string_view name) {
  static const std::vector<ToolDefinition> all = ToolCatalog::all();
  return *std::ranges::find(all, name, &ToolDefinition::name);
}

std::string folded(std::string_view name, std::string_view arguments) {
  auto found = ToolCatalog::folded(name, *JSON::parse(arguments).object());
  return found ? found->tool + " " + JSON(found->arguments).encoded() : "as it is";
}

}  // namespace

TEST(ToolCatalog, ListsEachToolOnceInOrder) {
  std::vector<ToolDefinition> all = ToolCatalog::all();
  std::set<std::string> names;
  for (const ToolDefinition& tool : all) names.insert(tool.name);
  EXPECT_EQ(names.size(), 49);
  EXPECT_EQ(all.size(), 49);
  EXPECT_EQ(all[0].name, "status");
  EXPECT_EQ(all[7].name, "click");
  EXPECT_EQ(all[48].name, "report_need");
  EXPECT_EQ(std::ranges::count(all, true, &ToolDefinition::readOnly), 10);
  EXPECT_EQ(std::ranges::count(all, true, &ToolDefinition::destructive), 14);
  EXPECT_EQ(ToolCatalog::browserOnly().size(), 15);
}

TEST(ToolCatalog, HasAFunctionForEachTool) {
  for (const ToolDefinition& tool : ToolCatalog::all()) EXPECT_TRUE(toolFunction(tool.name)) << tool.name;
  for (const ToolDefinition& tool : ToolCatalog::withoutBrowser()) {
    EXPECT_EQ(tool.json().encoded().find("plim.browser"), std::string::npos) << tool.name;
  }
  for (const char* folded : {"keep_recipe", "answer_comment", "run_trail"}) EXPECT_TRUE(toolFunction(folded)) << folded;
}

TEST(ToolCatalog, TellsTheArgumentsOfATool) {
  EXPECT_EQ(tool("files").inputSchema.encoded(), R"({"additionalProperties":false,"type":"object"})");
  EXPECT_EQ(tool("open_app").inputSchema.encoded(),
            R"({"additionalProperties":false,"properties":{"bundle_id":{"type":"string"},)"
            R"("observe":{"enum":[true,false,"delta"]},"summary":{"type":"string"}},)"
            R"("required":["bundle_id"],"type":"object"})");
  EXPECT_EQ(tool("type").inputSchema["required"]->encoded(), R"(["text","app"])");
  EXPECT_EQ(tool("click").inputSchema["required"]->encoded(), R"(["target"])");
  EXPECT_EQ(tool("group_secrets").inputSchema["required"]->encoded(), "[]");
  EXPECT_EQ((*tool("screenshot").inputSchema["properties"])["scale"]->encoded(),
            R"({"description":"e.g. 0.5 for fewer image tokens; points stay in this shot's pixels",)"
            R"("maximum":1,"minimum":0.1,"type":"number"})");
}

TEST(ToolCatalog, FoldsCallsThatMeanAnotherOperation) {
  EXPECT_EQ(folded("recipes", R"({"keep":{"name":"a"},"name":"x"})"), R"(keep_recipe {"name":"a"})");
  EXPECT_EQ(folded("recipes", R"({"keep":"x"})"), "as it is");
  EXPECT_EQ(folded("comments", R"({"answer":null,"id":"c5"})"), R"(answer_comment {"answer":null,"id":"c5"})");
  EXPECT_EQ(folded("trails", R"({"run":true,"name":"x"})"), R"(run_trail {"name":"x"})");
  EXPECT_EQ(folded("trails", R"({"run":"x"})"), R"(run_trail {"name":"x"})");
  EXPECT_EQ(folded("trails", R"({"run":false,"name":"x"})"), "as it is");
}
