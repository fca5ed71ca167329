#include <gmock/gmock.h>

#include "Fakes/HostProgram.h"

TEST(PairCommand, TakesTheFlagsOfTheHostThatRuns) {
  const HostProgram host;
  host.logged("devices on port ");
  EXPECT_THAT(host.run({"pair"}).errors, testing::HasSubstr("start both with the same --port")) << "it has any port";
}
