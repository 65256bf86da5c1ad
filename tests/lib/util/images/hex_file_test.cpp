/*
 * Loads Intel hex files from the memory card into an image and checks both the bytes and the
 * messages. Files from objcopy and srec_cat show that usual forms are read, and short texts made
 * by hand show which faults are refused. Addresses count from the segment in the first record:
 * data at 0x10000 lands at the start of the image.
 */
#include "lib/util/images/hex_file.h"

#include "fs/devfile/devfile.h"
#include "tests/support/card_test.h"
#include "tests/support/host.h"
#include "tests/support/storage/memory_card.h"

namespace mv {
namespace {

using HexFileTest = CardTest;

// Returns the image, empty when the file was refused.
std::string parse(const std::string& text, u32 size) {
    static std::string image;
    // The dots show which bytes the file left alone. Their number sets the size that
    // parse_hex_file() may fill.
    image.assign(size, '.');
    memory_card().files["image.hex"] = text;
    const bool good = parse_hex_file("cf:image.hex", int(size), reinterpret_cast<u8*>(image.data()));
    return good ? image : "";
}

TEST_F(HexFileTest, ReadsWhatOtherToolsWrite) {
    // Offsets in a record have 16 bits, so data beyond 65536 bytes needs a second segment record.
    std::string data(70'000, 0);  // more than a segment
    for (size_t i = 0; i < data.size(); ++i) data[i] = char(i * i >> 5);
    const std::string srec = "srec_cat - -binary -offset 0x10000 -o - -intel -address-length=3 ";
    // A line of 15 characters carries 2 bytes of data, since the colon, length, address, type and
    // checksum take 11. The second command also writes a start address, which is no part of the
    // image and must not be refused.
    const std::string commands[] = {
        "f=$(mktemp); objcopy -I binary -O ihex --change-addresses 0x10000 /dev/stdin $f && cat $f && rm $f",
        srec + "-line-length=530 -execution-start-address=0x10000",
        srec + "-line-length=15",
    };
    std::vector<std::string> files;
    for (const std::string& command : commands) files.push_back(host(command, data));
    run([&] {
        devfile_init();
        for (const std::string& text : files) {
            // With one byte to spare, the dot at the end must survive. With one byte too few, the
            // file must be refused.
            EXPECT_TRUE(parse(text, u32(data.size()) + 1) == data + '.');
            clear_console();
            EXPECT_EQ(parse(text, u32(data.size()) - 1), "");
            EXPECT_EQ(lines(), "Error: Hex file buffer overflow!\n");
        }
    });
}

TEST_F(HexFileTest, RefusesWhatWouldLeaveAPartOfTheImage) {
    // The bytes of a record add up to 0 modulo 256. For the data record 03 + 00 + 01 + 00 + 61 +
    // 62 + 63 is 12A in hex, so its checksum is D6.
    const std::string segment = ":020000021000EC\n", data = ":03000100616263D6\r\n", end = ":00000001FF\n";
    const std::string damaged = "Error: Damaged or unknown record in hex file\n",
                      first = "Error: Expected segment address on first line of hex file\n",
                      overflow = "Error: Hex file buffer overflow!\n";
    // A missing end record is accepted, and what follows an end record is ignored. In the last
    // case the second segment, 0x0FFF, is 16 bytes below the first, so its data would land before
    // the image.
    const struct {
        std::string text, image, message;
    } cases[] = {
        {segment + data + end, ".abc", ""},
        {segment + data, ".abc", ""},
        {segment + data + end + "anything", ".abc", ""},
        {"", "", first},
        {data + end, "", first},
        {":00000002FE\n" + data, "", first},
        {segment + ":03000100616263D7\n" + end, "", damaged},
        {segment + ":030001006162x3D6\n" + end, "", damaged},
        {segment + data.substr(0, 12), "", damaged},
        {segment + ":020000040001F9\n" + data + end, "", damaged},
        {segment + ":020000020FFFEE\n" + data + end, "", overflow},
    };
    run([&] {
        devfile_init();
        for (const auto& t : cases) {
            clear_console();
            // The size of 4 just holds ".abc", the three bytes at offset 1.
            EXPECT_EQ(parse(t.text, 4), t.image) << t.text;
            EXPECT_EQ(lines(), t.message) << t.text;
        }
        clear_console();
        EXPECT_FALSE(parse_hex_file("cf:none", 0, nullptr));
        EXPECT_EQ(lines(), "Error: Unable to open hex file cf:none\n");
    });
}

}  // namespace
}  // namespace mv
