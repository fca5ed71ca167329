#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shell/Recipe.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <memory>

#include "Base/Files/Files.h"

namespace PlimCore {
namespace {

TEST(Recipe, IsKeptAndReadBack) {
  Recipe recipe{"backup", "copies the desk"};
  EXPECT_EQ(recipe.text("#!/usr/bin/env zsh\necho hi\n"), "#!/bin/zsh\n# plim recipe: copies the desk\necho hi\n");
  EXPECT_EQ(recipe.text("echo hi"), "#!/bin/zsh\n# plim recipe: copies the desk\necho hi");
  EXPECT_EQ(recipe.text("#!/bin/sh -e\r\necho hi"),
            "#!/bin/zsh\n# plim recipe: copies the desk\n/bin/sh -e =(tail -n +4 -- \"$0\") \"$@\"; exit\necho hi")
      << "another shell reads the same words in another way";
  for (const char* script : {"echo hi\n", "", "#!/usr/bin/python3\nprint(1)\n", "#!/bin/sh -e\n"}) {
    EXPECT_EQ(Recipe::scriptIn(recipe.text(script)), script);
    EXPECT_EQ(recipe.text(recipe.text(script)), recipe.text(script)) << "an agent may have read the whole file";
  }
  EXPECT_EQ(Recipe::read(recipe.file(), recipe.text("ls")), recipe);
  EXPECT_EQ(recipe.run(Policy::standard()), "zsh ~/plim/recipes/backup.sh");

  EXPECT_EQ(Recipe::read("backup.sh", "\n\n# plim recipe:    copies the desk  "), recipe);
  EXPECT_EQ(Recipe::read("backup.sh", "\n\n\n# plim recipe: late"), std::nullopt);
  EXPECT_EQ(Recipe::read("backup.txt", "# plim recipe: a"), std::nullopt);
  EXPECT_EQ(Recipe::read("Backup.sh", "# plim recipe: a"), std::nullopt);
}

TEST(Recipe, RunsInWhatItWasWrittenFor) {
  const auto output = [](std::string_view script) {
    const Base::Path file = Base::homeFolder() / "recipe.sh";
    Base::writeFile(file, Recipe{"recipe", "tries"}.text(script));
    const std::unique_ptr<FILE, int (*)(FILE*)> run(popen(("zsh " + file.string() + " 'a b' 2>&1").c_str(), "r"),
                                                    pclose);
    std::string said(1000, '\0');
    said.resize(fread(said.data(), 1, said.size(), run.get()));
    return said;
  };
  const std::string script = "list='x y'; all=(one two); for each in $list; do echo $each ${all[0]} \"$1\"; done\n";
  EXPECT_EQ(output("#!/bin/bash\n" + script), "x one a b\ny one a b\n");
  EXPECT_EQ(output("#!/usr/bin/env python3\nimport sys\nprint(sys.argv[1:])"), "['a b']\n");
  EXPECT_EQ(output("#!/bin/zsh -f\n" + script), "x y a b\n");
}

TEST(Recipe, IsRefusedWithAReason) {
  auto refusal = [](std::string_view name, std::string_view about, std::string_view script) {
    return Recipe::refusal(name, about, script, Policy::standard()).value_or("").substr(0, 18);
  };
  for (const std::string& name : {std::string("x.y_z-1"), std::string(64, 'a')})
    EXPECT_EQ(refusal(name, "a", "ls"), "");
  for (const std::string& name : {std::string(), std::string(65, 'a'), std::string(".a"), std::string("a b")}) {
    EXPECT_EQ(refusal(name, "", ""), "name is lower-case");
  }
  EXPECT_EQ(refusal("a", std::string(200, 'a'), "ls"), "");
  for (const std::string& about :
       {std::string(), std::string(201, 'a'), std::string("a\nrm"), std::string("a\r\nrm")}) {
    EXPECT_EQ(refusal("a", about, "ls"), "about is one line ");
  }
  EXPECT_EQ(refusal("a", "a", " \n"), "script is empty");
  EXPECT_EQ(refusal("a", "a", std::string(20000, 'a')), "");
  EXPECT_EQ(refusal("a", "a", std::string(20001, 'a')), "script is over 200");
  EXPECT_EQ(refusal("a", "a", "x {{vault:x}}"), "a recipe holds no ");
  EXPECT_EQ(refusal("a", "a", "x {{totp:x}}"), "");
}

}  // namespace
}  // namespace PlimCore
