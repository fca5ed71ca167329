#include "System/LoginAgent/LogSize.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

TEST(LogSize, StaysBelowALimitWhileAProgramWrites) {
  const Base::Path log = Base::homeFolder() / "program.log", old = Base::homeFolder() / "program.log.old";
  std::ofstream program(log, std::ios::app);
  program << "first" << std::flush;
  System::keepLogBelow(log, 5);
  EXPECT_EQ(Base::readFile(log), "first");
  program << " more" << std::flush;
  System::keepLogBelow(log, 5);
  program << "then" << std::flush;
  EXPECT_EQ(Base::readFile(log), "then");
  EXPECT_EQ(Base::readFile(old), "first more");
  System::keepLogBelow(Base::homeFolder() / "none.log", 5);
}

}  // namespace
