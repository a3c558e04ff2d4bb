// The main function of all test programs: each case runs in folders of its own.
#include "support/TestFolder.h"

#include <gmock/gmock.h>

namespace {

class FoldersPerCase : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { makeTestFolders(); }
    void OnTestEnd(const testing::TestInfo&) override { removeTestFolders(); }
};

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new FoldersPerCase);
    return RUN_ALL_TESTS();
}
