// Lists of files as other programs send them, and the codes of keys.
#include "Platform/AM_DataTransfer.h"

#include "Platform/AM_Input.h"

#include <gmock/gmock.h>

namespace AM_DataTransfer_test {

using namespace std::string_literals;

TEST(FileLists, CarryAnyName) {
    const AM_DataSource source{{"/a/100% #1?\r\nfile:///etc/passwd", "/\xFF ä"}, {}};
    EXPECT_EQ(AM_DataOffer(source.allFormats()).files(), source.files);
}

TEST(FileLists, GiveOnlyTheLocalFilesOfADamagedList) {
    const std::string list =
        "# a comment\r\nhttps://example.com/a.qpf\r\nfile://elsewhere/a\r\n"
        "file:///cut%2\nfile:///zero%00.qpf\nfile:///bad%zz\nfile://\nfile:a\n"
        "file://localhost/one\nfile:/two%2f2\r\nfile:///folder/\0"s;
    EXPECT_THAT(AM_DataOffer({{"text/uri-list", list}}).files(),
                testing::ElementsAre("/one", "/two/2", "/folder"));
}

TEST(KeyCodes, AreThoseThatControlsKnow) {
    using AM_Key::toControlCode;
    EXPECT_EQ(toControlCode(U'c', AM_Modifier::control), 3);
    EXPECT_EQ(toControlCode(U'c', AM_Modifier::alt), 'c');
    EXPECT_EQ(toControlCode(AM_Key::f5, 0), 'h');
    EXPECT_EQ(toControlCode(AM_Key::home, 0), 36);
    EXPECT_EQ(toControlCode(U'ж', 0), 0);
}

}  // namespace AM_DataTransfer_test
