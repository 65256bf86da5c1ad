/*
 * Checks that an archive in the flash reads the same through three sets of functions: comp_ and
 * bflf_, which return pointers to the data in place, and flash_archive_find with package_, which
 * return flash offsets. run_with puts the archive into the flash, then prepares the driver, the
 * base and a descriptor, and clears the console last, so a body sees only its own messages.
 * Several tests then change bytes through flash() and compare what the readers make of the damage.
 * The last two look at the archive a new card is given and at the checksum alone.
 */
#include "fs/flash/archive.h"

#include <algorithm>
#include <cstring>

#include "board/chips/flash.h"
#include "board/door.h"
#include "board/host/card_folder.h"
#include "bsp/boot_env.h"
#include "fs/flash/archive_format.h"
#include "fs/flash/flash.h"
#include "tests/support/storage/power.h"
#include "tests/support/texts.h"
#include "tools/archive.h"
#include "zyk/kernel.h"

namespace mv {

using tools::Bytes;

// With 52 characters the name leaves no room in its field for a terminator, which is the case
// where the readers differ.
static const std::string long_name(52, 'n');
static const std::vector<tools::ArchiveFile> files = {
    {"first", text_bytes("The first file.")},
    {"empty", {}},
    {long_name, text_bytes("Its name fills the field.")},
    {"last", Bytes(1000, 0x5A)},
};

class ArchiveTest : public PowerTest {
  protected:
    static u8* flash() { return board::flash_bytes() + ARCHIVE_OFFSET; }
    static void put(const Bytes& archive) { std::ranges::copy(archive, flash()); }

    void run_with(const Bytes& archive, Body body) {
        run([&] {
            put(archive);
            flash_init(0xF0000000, 0);
            bflf_set_base(0xF0000000, ARCHIVE_OFFSET);
            bf_init();
            // The first descriptor opened after bf_init is 0, and the tests pass that number to
            // the package_ functions.
            bf_open("");
            clear_console();
            body();
        });
    }

    // What each reader finds under a name; "-" when it fails.
    static std::vector<std::string> found(const char* name) {
        std::vector<std::string> results;
        // A null pointer becomes "-" while a pointer with size 0 becomes "", so an empty file that
        // was found differs from a failed search.
        auto add = [&](const u8* data, u32 size) {
            results.emplace_back(data ? std::string(data, data + size) : "-");
        };
        u32 size = 0;
        const u8* data = comp_find(name, &size);
        add(data, size);
        data = bflf_find(name, &size);
        add(data, size);
        const u32 offset = flash_archive_find(name, &size);
        // Offset 0 means that nothing was found. It has to become a null pointer here, or it would
        // read as data at the start of the flash.
        add(offset ? board::flash_bytes() + offset : nullptr, size);
        return results;
    }
    static std::vector<std::string> all(const std::string& result) { return {result, result, result}; }
    static std::string text(const tools::ArchiveFile& file) { return {file.data.begin(), file.data.end()}; }
};

TEST_F(ArchiveTest, EveryReaderFindsTheFiles) {
    run_with(tools::make_archive(files), [] {
        EXPECT_EQ(found("first"), all(text(files[0])));
        EXPECT_EQ(found("empty"), all(""));
        EXPECT_EQ(found("last"), all(text(files[3])));
        // A name that is only the beginning of a stored one must not match.
        EXPECT_EQ(found("firs"), all("-"));
        // In place a name counts up to the end of the field; a descriptor's reader wants an end within it.
        const std::string name = text(files[2]);
        EXPECT_EQ(found((long_name + "more").c_str()), (std::vector<std::string>{name, name, "-"}));
        EXPECT_EQ(comp_verify(), 1);
        EXPECT_EQ(bflf_verify(), 1);

        const u8* entry = comp_first_entry();
        u32 offset = package_verify_first(0, ARCHIVE_OFFSET);
        for (const auto& file : files) {
            ASSERT_TRUE(entry && offset);
            // One walk yields the address of an entry's header and the other the offset of the
            // data behind it, so the two stay ENTRY_BYTES apart.
            EXPECT_EQ(to_address(entry) + ENTRY_BYTES, 0xF0000000 + offset);
            EXPECT_EQ(package_entry_size(0, ARCHIVE_OFFSET, offset), file.data.size());
            // The buffer is shorter than the longest name: of its 52 characters 19 arrive,
            // followed by the terminator.
            char name[20];
            EXPECT_EQ(package_entry_name(0, ARCHIVE_OFFSET, offset, name, sizeof name),
                      file.name.substr(0, 19));
            entry = comp_next_entry(entry);
            offset = package_verify_next(0, ARCHIVE_OFFSET, offset);
        }
        // Both walks have to end after the same entry, the last one.
        EXPECT_TRUE(!entry && !offset);
    });
}

TEST_F(ArchiveTest, ReadsWithinTheFile) {
    run_with(tools::make_archive(files), [] {
        comp_handle_t file;
        ASSERT_EQ(bflf_open(&file, "first"), 0);
        EXPECT_EQ(bflf_size(&file), 15);
        char text[20] = {};
        // The file has 15 bytes, so from position 10 a request for 20 gets the remaining 5.
        EXPECT_EQ(bflf_read(&file, 10, text, 20), 5);
        EXPECT_STREQ(text, "file.");
        EXPECT_EQ(bflf_read(&file, 15, text, 1), 0);
        // Position 0xFFFFFFFF plus length 1 is 0 in 32 bits, so a reader that only compared the
        // sum with the size would let this through.
        EXPECT_EQ(bflf_read(&file, 0xFFFFFFFF, text, 1), 0);
        bflf_close(&file);
        EXPECT_EQ(bflf_read(&file, 0, text, 1), 0);
        EXPECT_EQ(bflf_open(&file, "missing"), -1);
    });
}

TEST_F(ArchiveTest, ADamagedArchiveNeverGivesWrongBytes) {
    const Bytes good = tools::make_archive(files);
    run_with(good, [&] {
        // The last file's 1000 bytes end the archive and its header lies right before them. The
        // loop therefore changes each byte of the archive except that final data.
        const size_t last_header = good.size() - 1000 - ENTRY_BYTES;
        for (size_t at = 0; at < last_header + ENTRY_BYTES; ++at)
            for (const u8 change : {0x01, 0xFF}) {
                // One mask flips a single bit and the other all eight. The byte is restored at the
                // end of each round, so exactly one is wrong at a time.
                flash()[at] = good[at] ^ change;
                // One failure among the twelve searches, four files by three readers, is enough.
                // The other searches may still succeed, but then only with the right content.
                bool failed = false;
                for (const auto& file : files)
                    for (const std::string& result : found(file.name.c_str())) {
                        if (result == "-") {
                            failed = true;
                        } else {
                            EXPECT_EQ(result, text(file)) << "byte " << at;
                        }
                    }
                EXPECT_TRUE(failed) << "byte " << at;
                EXPECT_EQ(comp_verify(), 0) << "byte " << at;
                int entries = 0;
                // The walk has to end even when a damaged size sends it astray, and it may not
                // report more entries than the four that exist.
                for (const u8* entry = comp_first_entry(); entry; entry = comp_next_entry(entry)) ++entries;
                EXPECT_LE(entries, 4);
                flash()[at] = good[at];
            }
        EXPECT_EQ(comp_verify(), 1);
    });
}

TEST_F(ArchiveTest, SizesBeyondTheFlashAreRefusedWhateverTheSumSays) {
    run_with(tools::make_archive(files), [] {
        u8* entry = flash() + DIRECTORY_BYTES;
        // Added to the header's length, the first size wraps around and the second gives exactly
        // 0, which would lead back to the same entry. The third alone spans from the start of the
        // archive to the end of a flash of 0x08000000 bytes, so data behind two headers would run
        // past it.
        for (const u32 size : {0xFFFFFFFFu, 0u - ENTRY_BYTES, 0x08000000u - ARCHIVE_OFFSET}) {
            store_be32(entry + ENTRY_SIZE, size);
            // The sum field is cleared before the sum is taken, so the old value cannot count in
            // it. The header then carries a sum made for its bad size, and only the size can be
            // the reason for refusing it.
            store_be32(entry + ENTRY_CRC, 0);
            store_be32(entry + ENTRY_CRC, entry_crc(entry));
            for (const char* name : {"first", "last"}) EXPECT_EQ(found(name), all("-"));
            EXPECT_EQ(comp_verify(), 0);
            EXPECT_EQ(comp_first_entry(), nullptr);
            EXPECT_EQ(package_verify_first(0, ARCHIVE_OFFSET), 0u);
        }
        EXPECT_EQ(comp_verify(0xF7FFFFF0), 0) << "this header would begin within the flash and end behind it";
    });
}

TEST_F(ArchiveTest, SaysWhatIsWrong) {
    run_with(tools::make_archive(files), [] {
        u32 size;
        const u32 directory = load_be32(flash() + DIRECTORY_CRC);
        // This is the first data byte of the first file: its header begins at DIRECTORY_BYTES and
        // is ENTRY_BYTES long.
        flash()[DIRECTORY_BYTES + ENTRY_BYTES] ^= 1;
        EXPECT_EQ(bflf_find("first", &size), nullptr);
        EXPECT_EQ(package_verify_first(0, ARCHIVE_OFFSET), 0u);
        EXPECT_NE(lines().find("bflf sch->filename=first\nbflf sch=0xf0040070, ck="), std::string::npos)
            << lines();
        EXPECT_TRUE(printed(" sch->filecrc=")) << lines();
        // The sum is stored with its highest byte first, so byte 3 is the lowest and the stored
        // value becomes directory ^ 1. The computed one stays as it was, which is why the message
        // shows both.
        flash()[DIRECTORY_CRC + 3] ^= 1;
        clear_console();
        comp_find("first", &size);
        bflf_find("first", &size);
        const std::string sums = " ck=" + hex(directory) + " ch->crc=" + hex(directory ^ 1) + "\n";
        EXPECT_EQ(lines(), "ch=0xf0040000" + sums + "bflf: ch=0xf0040000" + sums);
        // A base of 0 counts as not set, and the search stops with a warning before it looks at
        // the flash.
        bflf_set_base(0, 0);
        clear_console();
        EXPECT_EQ(bflf_find("first", &size), nullptr);
        EXPECT_EQ(lines(), "bflf WARNING not initialized\n");
    });
}

TEST_F(ArchiveTest, ANewCardHasWhatTheStartNeeds) {
    board::card_folder_make(card.folder);
    card.product = 8;
    run([] {
        boot_envp = board::card_low_copy(board::card_environment(board::card_options()));
        for (const char* name : {"BRD", "BRDBLD", "BOOTVER", "BOOTREV", "SN"})
            EXPECT_NE(boot_getenv(name), nullptr) << name;
        EXPECT_STREQ(boot_getenv("PROD"), "MV-8");

        flash_init(0xF0000000, 0);
        EXPECT_EQ(comp_verify(), 1);
        u32 size;
        for (const char* image : {"spartan", "tav_top"}) {
            const u8* data = comp_find(image, &size);
            ASSERT_NE(data, nullptr);
            EXPECT_TRUE(size > 4 && data[0]);
        }
        const u8* font = comp_find("UTRG____.pfa", &size);
        ASSERT_NE(font, nullptr);
        EXPECT_LE(size, 262144u);
    });
}

TEST(ArchiveSum, HasTheseValues) {
    // The empty text fixes the sum of no bytes at all: 0xFFFF and not 0.
    const std::pair<const char*, u16> known[] = {{"", 0xFFFF}, {"abc", 0xD278}, {"123456789", 0xA69D}};
    for (const auto& [text, sum] : known)
        EXPECT_EQ(archive_crc(reinterpret_cast<const u8*>(text), u32(std::strlen(text))), sum);
}

}  // namespace mv
