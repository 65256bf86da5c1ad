/*
 * Checks how devfile_open() picks a device from the list in front of a name. Archive and card hold
 * different content under the same name, so what content() reads tells which device answered.
 * run_with_files() fills both, calls devfile_init() and then runs the test's body. Further tests
 * cover calls that a device refuses, the state of a devfile_t before open and after close, and the
 * flash device called directly.
 */
#include "fs/devfile/devfile.h"

#include "fs/flash/archive.h"
#include "fs/flash/flash.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/memory_card.h"

namespace mv {
namespace {

class DevfileTest : public CardTest {
  protected:
    // "both" is in the archive and on the card; the content says where a file was found.
    void run_with_files(Body body) {
        run([&] {
            const std::string text = "archive";
            const tools::Bytes content(text.begin(), text.end());
            put_archive({{"both", content}, {"tav_top", content}});
            // The third name has separators of its own. In "cf:a:b|comp:both" the list ends at the
            // first colon, so the card is asked for "a:b|comp:both" and the content is "odd".
            memory_card().files = {{"both", "card"}, {"new", "card"}, {"a:b|comp:both", "odd"}};
            devfile_init();
            body();
        });
    }

    // Returns "-" when the open fails. The size must equal what one read of 100 bytes gave, so the
    // files here may not be longer than that.
    static std::string content(const char* name, char mode) {
        devfile_t f;
        if (devfile_open(&f, name, mode) < 0) return "-";
        std::string text(100, 0);
        text.resize(size_t(devfile_read(&f, 0, text.data(), 100)));
        EXPECT_EQ(devfile_size(&f), int(text.size()));
        EXPECT_EQ(devfile_close(&f), 0);
        return text;
    }
};

TEST_F(DevfileTest, TheListedDevicesAreTriedInTurn) {
    run_with_files([] {
        // Unknown or empty entries of a list are passed over, as in "nfs||cf:both", and a device's
        // name has to match whole and in its case. A name without a device is looked up in the
        // archive, not on the card, so "new" fails. For writing, "comp" is passed over, and
        // opening an existing card file keeps its content.
        static constexpr struct {
            const char* name;
            char mode;
            const char* content;  // "-": it can't be opened
        } cases[] = {
            {"comp|cf:both", 'r', "archive"},
            {"cf|comp:both", 'r', "card"},
            {"comp|cf:new", 'r', "card"},
            {"cf|comp:tav_top", 'r', "archive"},
            {"comp:tav_top", 'r', "archive"},
            {"tav_top", 'r', "archive"},
            {"new", 'r', "-"},
            {"cf:missing", 'r', "-"},
            {"cf:a:b|comp:both", 'r', "odd"},
            {":both", 'r', "-"},
            {"|:both", 'r', "-"},
            {"nfs|CF|c|cfx|compcf:both", 'r', "-"},
            {"nfs||cf:both", 'r', "card"},
            {"cf:made", 'w', ""},
            {"comp|cf:made, too", 'w', ""},
            {"cf:both", 'w', "card"},
            {"new", 'w', "-"},
            {"both", 'w', "-"},
            {"comp|cf:both", 'w', "card"},
        };
        for (const auto& c : cases) EXPECT_EQ(content(c.name, c.mode), c.content) << c.name;

        memory_card().read_only = true;
        EXPECT_EQ(content("cf|comp:tav_top", 'w'), "-")
            << "a file of the archive can't take the new one's place";
    });
}

TEST_F(DevfileTest, WhatADeviceCanNotDoFails) {
    run_with_files([] {
        devfile_t f;
        char byte = 0;
        cf_dirent entry;
        EXPECT_EQ(devfile_close(&f), -1) << "never opened";
        ASSERT_EQ(devfile_open(&f, "comp:both", 'r'), 0);
        EXPECT_EQ(devfile_write(&f, 0, "x", 1), -1);
        EXPECT_EQ(devfile_readdir(&f, 0, &entry), -1);
        EXPECT_EQ(devfile_read(&f, 0, &byte, 1), 1);
        EXPECT_EQ(byte, 'a');
        EXPECT_EQ(devfile_close(&f), 0);
        // After the close an archive file reads as empty, not as an error.
        EXPECT_EQ(devfile_read(&f, 0, &byte, 1), 0);
        for (const char* name : {"both", "comp:both", "tftp:both"}) {
            EXPECT_EQ(devfile_remove(&f, name), -1);
            EXPECT_EQ(devfile_mkdir(&f, name), -1);
            EXPECT_EQ(devfile_opendir(&f, name), -1);
        }
        // Default construction leaves members without initializers as they were, so the 0xFF bytes
        // would show through if devfile_t didn't set its own state.
        memset(static_cast<void*>(&f), 0xFF, sizeof f);
        devfile_t* const unused = new (&f) devfile_t;
        EXPECT_EQ(devfile_opendir(unused, "tftp:both"), -1);
        EXPECT_EQ(devfile_close(unused), -1) << "nothing was opened";
        // The archive can't remove a file, so the card's copy goes, and the next line finds the
        // one in the archive.
        EXPECT_EQ(devfile_remove(&f, "comp|cf:both"), 0);
        EXPECT_EQ(content("cf|comp:both", 'r'), "archive");
    });
}

TEST_F(DevfileTest, TheWholeFlashCanBeOpenedToo) {
    run_with_files([] {
        bf_init();
        devfile_private flash;
        EXPECT_EQ(bffs_device.open(&flash, "any"), 0);
        char text[8] = {};
        // Seven bytes go into eight zeroed ones, which leaves the end for EXPECT_STREQ.
        EXPECT_EQ(bffs_device.read(&flash, ARCHIVE_OFFSET + 112 + 116, text, 7), 7);
        EXPECT_STREQ(text, "archive");
        EXPECT_EQ(bffs_device.close(&flash), 0);
        EXPECT_EQ(bffs_device.read(&flash, 0, text, 7), -1);
    });
}

}  // namespace
}  // namespace mv
