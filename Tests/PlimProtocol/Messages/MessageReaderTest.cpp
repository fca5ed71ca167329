#include "PlimProtocol/Messages/MessageReader.h"

#include <gtest/gtest.h>

using namespace PlimProtocol;
using namespace std::string_literals;

TEST(MessageKind, IsItsNumberOnTheWire) {
  // The first, the last, and some whose place would shift if one before them went missing.
  EXPECT_EQ(Header({MessageKind::hello, 0}).encoded(), "\x01\0\0\0\0"s);
  EXPECT_EQ(Header({MessageKind::promptGone, 1}).encoded(), "\x1b\0\0\0\x01"s);
  EXPECT_EQ(Header({MessageKind::changeOption, 0x01020304}).encoded(), "\x2a\x01\x02\x03\x04"s);
  EXPECT_EQ(Header({MessageKind::browserPointer, 0}).encoded(), "\x39\0\0\0\0"s);
  EXPECT_EQ(Header({MessageKind::unknown, 0}).encoded(), "\xff\0\0\0\0"s);
  EXPECT_EQ(Header::decode("\x0b\0\0\x01\0 more"s), (Header{MessageKind::videoFrame, 256}));
  for (int byte : {0, 254, 255}) EXPECT_EQ(messageKind(static_cast<uint8_t>(byte)), MessageKind::unknown) << byte;
  for (const auto& [kind, name] : textsOf(MessageKind()))
    EXPECT_EQ(messageKind(static_cast<uint8_t>(kind)), kind) << name;
}

TEST(MessageReader, CutsWholeMessages) {
  MessageReader reader;
  reader.append("\x0c\0\0\0"s);
  EXPECT_EQ(reader.next(), std::nullopt);
  EXPECT_EQ(reader.buffer().size(), 4u);
  reader.append("\0\x0e\0\0\0\x02{}\xfa\0\0\0\x01"s);
  EXPECT_EQ(reader.next(), (MessageReader::Message{MessageKind::tick, ""}));
  EXPECT_EQ(reader.next(), (MessageReader::Message{MessageKind::goodbye, "{}"}));
  EXPECT_EQ(reader.next(), std::nullopt);
  reader.append("x");
  EXPECT_EQ(reader.next(), (MessageReader::Message{MessageKind::unknown, "x"}));
  EXPECT_EQ(reader.buffer(), "");
}

TEST(MessageReader, RefusesTheLengthBeforeThePayload) {
  MessageReader reader;
  reader.append("\x01\x02\0\0\0"s);
  EXPECT_EQ(reader.next(), std::nullopt);
  MessageReader second;
  second.append("\x01\x02\0\0\x01"s);
  for (int i = 0; i < 2; i++) {
    try {
      second.next();
      ADD_FAILURE() << "taken";
    } catch (const MessageReader::Oversize& error) {
      EXPECT_EQ(error.length, 33'554'433u);
    }
  }
}
