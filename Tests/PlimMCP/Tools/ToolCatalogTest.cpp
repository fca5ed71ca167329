#include "PlimMCP/Tools/ToolCatalog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "PlimCore/Records/AgentRuns.h"
#include "PlimCore/Records/AgentWords.h"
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
  EXPECT_EQ(names.size(), all.size());
  EXPECT_EQ(all.front().name, "status");
  EXPECT_LT(&tool("read_clipboard"), &tool("click")) << "to look comes first";
  EXPECT_EQ(all.back().name, "report_need");
  EXPECT_EQ(ToolCatalog::browserOnly().size(), 15);
}

TEST(ToolCatalog, TheHistoryHasAWordAndAKindForEachToolThatReads) {
  std::vector<std::string> reading = {"shell_job"};
  for (const ToolDefinition& tool : ToolCatalog::all()) {
    if (tool.readOnly && tool.name != "status") reading.push_back(tool.name);
  }
  EXPECT_GT(reading.size(), 1u);
  for (const std::string& name : reading) {
    EXPECT_TRUE(PlimCore::AgentWords::read(name, PlimWords::Lang::en)) << name;
    EXPECT_NE(PlimCore::deedKind(name), PlimCore::DeedKind::other) << name;
  }
}

TEST(ToolCatalog, HasAFunctionForEachTool) {
  for (const ToolDefinition& tool : ToolCatalog::all()) EXPECT_TRUE(toolFunction(tool.name)) << tool.name;
  for (const ToolDefinition& tool : ToolCatalog::withoutBrowser()) {
    EXPECT_EQ(tool.json().encoded().find("plim.browser"), std::string::npos) << tool.name;
  }
  for (const char* folded : {"keep_recipe", "answer_comment", "run_trail"}) EXPECT_TRUE(toolFunction(folded)) << folded;
}

TEST(ToolCatalog, TellsTheArgumentsOfATool) {
  EXPECT_EQ(tool("files").inputSchema.encoded(), R"({"additionalProperties":false,"properties":{},"type":"object"})");
  EXPECT_EQ(tool("open_app").inputSchema.encoded(),
            R"({"additionalProperties":false,"properties":{"bundle_id":{"type":"string"},)"
            R"("observe":{"enum":["true","false","delta"],"type":"string"},"summary":{"type":"string"}},)"
            R"("required":["bundle_id"],"type":"object"})");
  EXPECT_EQ(tool("type").inputSchema["required"]->encoded(), R"(["text","app"])");
  EXPECT_EQ(tool("click").inputSchema["required"]->encoded(), R"(["target"])");
  EXPECT_EQ((*tool("batch").inputSchema["properties"])["observe"]->encoded(),
            (*tool("click").inputSchema["properties"])["observe"]->encoded());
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
