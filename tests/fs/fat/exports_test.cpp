// Exports of NFS servers as mounted file systems, with a client that keeps its files here.
#include "fs/media/file_sys_handler.h"
#include "net/nfs/nfs.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

// The state behind the nfs_*() functions below. Tests set the files directly and read back what
// the last mount and the last transfer were given.
static struct {
    std::string mounted;  // by whom and how
    // By path within the export. A folder is an entry without content whose name ends in a slash.
    Files files;
    u64 offset;  // of the last transfer
} server;

// The handle holds the path as text, put there by nfs_open(), and the file is looked up anew with
// each call.
static Bytes* content(nfs_file* f) { return &server.files[reinterpret_cast<char*>(f->handle.data)]; }

int nfs_mount(const nfs_mount_spec* spec, nfs_client*) {
    // An export without this in its name can't be mounted; a test uses that for a mount that
    // fails.
    if (!strstr(spec->server, "/pictures")) return -1;
    server.mounted = std::string(spec->server) + " " +
                     std::string(spec->machine_name, spec->machine_name_length) + " " +
                     std::to_string(spec->uid) + " " + std::to_string(spec->gid);
    return 0;
}
void nfs_unmount(nfs_client*) { server.mounted = ""; }

int nfs_open(nfs_client*, nfs_file* f, const char* path) {
    if (!server.files.contains(path)) return -1;
    strcpy(reinterpret_cast<char*>(f->handle.data), path);
    f->size = content(f)->size();
    return 0;
}
// A file that exists is emptied.
int nfs_create(nfs_client* client, nfs_file* f, const char* path) {
    server.files[path] = {};
    return nfs_open(client, f, path);
}
int nfs_mkdir(nfs_client*, nfs_file*, const char* path) {
    // insert() leaves an existing entry alone, so making the same folder twice fails.
    return server.files.insert({path + std::string("/"), {}}).second ? 0 : -1;
}
int nfs_remove(nfs_client*, const char* path) { return server.files.erase(path) ? 0 : -1; }
int nfs_close(nfs_client*, nfs_file*) { return 0; }

int nfs_read(nfs_client*, nfs_file* f, u64 offset, void* buffer, u32 length) {
    // Noted before anything else, so a test sees the offset even if nothing is read there.
    server.offset = offset;
    const Bytes& from = *content(f);
    // Reading an empty file is an error here, not an end of file; probe_nfs("empty") gets its
    // failure this way.
    if (from.empty()) return -1;
    // The comparison comes first because the subtraction would wrap for an offset beyond the end.
    const u64 n = offset < from.size() ? std::min<u64>(length, from.size() - offset) : 0;
    if (n) memcpy(buffer, &from[offset], n);
    return int(n);
}
int nfs_write(nfs_client*, nfs_file* f, u64 offset, const void* data, u32 length) {
    Bytes& to = *content(f);
    to.resize(std::max<u64>(to.size(), offset + length));
    memcpy(&to[offset], data, length);
    return int(length);
}

int nfs_opendir(nfs_client*, nfs_file*, const char* path) { return *path ? 12 : 0; }
int nfs_closedir(nfs_client*, nfs_file*) { return 0; }
int nfs_dirread(nfs_client*, nfs_file*, u64 index, nfs_dirent* entry) {
    for (const auto& [name, bytes] : server.files) {
        // Names with a slash, which are folders and what is in them, are skipped without counting:
        // index-- isn't reached for them. With "A.TXT" and "B/", index 0 gives "A.TXT" and index 1
        // the end.
        if (name.find('/') != name.npos || index--) continue;
        strcpy(entry->name, name.c_str());
        entry->size = bytes.size();
        return 1;
    }
    return 0;
}
int nfs_dirreadplus(nfs_client*, nfs_file*, u64, fattr3* attributes) {
    attributes->type = 1;
    return 1;
}

class Exports : public FatTest {
  protected:
    // Runs a body with an empty card as "card1" and an export as "server".
    void run_with_export(std::function<void(int slot)> body) {
        make_volume("-F 16 -s 4", 20'000);
        run([&] {
            MemoryMedium card(image);
            FileSysHandler::init(0, 0);
            FileSysHandler::mount(FileSysHandler::attach_media("ata1"), "card1", &card, 1);
            const int slot = FileSysHandler::attach_media("nfs");
            FileSysHandler::mount_nfs(slot, "server", "//10.0.0.9/pictures", 500, 100);
            body(slot);
        });
    }

    struct Results {
        std::string text;
        Results& operator<<(const char* word) {
            text += word + std::string(" ");
            return *this;
        }
        // Goes through s64, so counts and results of different types print alike and a failure
        // reads "-1".
        Results& operator<<(std::integral auto number) {
            return *this << std::to_string(s64(number)).c_str();
        }
    };

    // What the calls return on an empty volume.
    static std::string use(const std::string& volume) {
        // In capitals, as a card lists its short names, so that both volumes give the same
        // listing.
        const std::string a = volume + "A.TXT", folder = volume + "B", b = volume + "B/B.TXT";
        fs_dirent e;
        fs_stats s;
        char bytes[16] = {};
        Results r;
        // Operands of << are evaluated from left to right, so the calls happen in the order
        // written. This group gives "-1 0 5 10 0": not there yet, created, five items of two
        // bytes, position 10, closed.
        r << h.open(a.c_str()) << h.create(a.c_str()) << h.write("0123456789", 2, 5) << h.tell() << h.close();
        // Three items of 4 bytes don't fit into 10: two whole ones are counted, yet the position
        // ends at 10.
        r << "|" << h.open(a.c_str()) << h.readdir(&e) << h.read(bytes, 4, 3) << h.tell();
        // Three bytes before the end, which is position 7, so "789" follows.
        h.seek(u64(-3), 2);
        r << h.read(bytes, 1, 16) << std::string(bytes, 3).c_str() << h.close();
        r << "|" << h.mkdir(folder.c_str()) << h.mkdir(folder.c_str()) << h.create(b.c_str()) << h.close();
        r << FileSysHandler::remove(b.c_str()) << FileSysHandler::remove(b.c_str());
        r << "|" << h.opendir(volume.c_str()) << h.readdir(&e) << e.name << e.size << e.size64;
        // Reading a directory gives nothing. The 11 bytes read are the two whole items of 4 and
        // then 3; the 10 written are those of A.TXT.
        r << h.readdir(&e) << h.read(bytes, 1, 1) << h.stats(&s) << s.bytes_read << s.bytes_written;
        h.closedir();
        return r.text;
    }

    static inline fs_handle h;
};

TEST_F(Exports, AreUsedLikeCards) {
    run_with_export([](int) {
        for (const char* volume : {"/card1/", "/server/"})
            EXPECT_EQ(use(volume),
                      "-1 0 5 10 0 | 0 -1 2 10 3 789 0 | 0 -1 0 0 0 -1 | 0 0 A.TXT 10 10 -1 0 0 11 10 ")
                << volume;
    });
}

TEST_F(Exports, StayMountedUntilTheyAreRemoved) {
    run_with_export([](int slot) {
        EXPECT_EQ(server.mounted, "//10.0.0.9/pictures dravon 500 100");
        server.files = {{"empty", {}}, {"full", Bytes(3)}};
        u8 bytes[4], type;
        fs_dirent e;

        ASSERT_EQ(h.open("/server/full"), 0);
        h.seek(0x1'0000'0002, 0);  // files may be larger than on a card
        // Nothing is there to read, but the offset must reach the server with its upper half
        // intact.
        EXPECT_EQ(h.read(bytes, 1, 4), 0u);
        EXPECT_EQ(server.offset, 0x1'0000'0002u);
        EXPECT_EQ(h.probe_nfs("full"), 0);
        EXPECT_EQ(h.probe_nfs("empty"), -3);
        EXPECT_EQ(h.probe_nfs("none"), -3);
        EXPECT_EQ(h.probe_nfs(""), -1);
        // Probing other files leaves the open one where it was.
        EXPECT_EQ(h.tell(), 0x1'0000'0002u);

        int err;
        EXPECT_EQ(FileSysHandler::format("/server/", &err), -1);
        EXPECT_EQ(err, NET_INVALID_PARAMETER);
        EXPECT_EQ(FileSysHandler::lock_media(slot), 0);
        // The lock has cut the handle off, and releasing the slot doesn't bring it back.
        EXPECT_EQ(h.read(bytes, 1, 1), 0u);
        FileSysHandler::release_media(slot);
        EXPECT_EQ(h.close(), -1) << "from before the lock";
        ASSERT_EQ(h.opendir("/server/any/"), 0);
        EXPECT_EQ(h.readdirplus(&e, &type), 0);
        EXPECT_EQ(h.readdirplus(&e, &type), 0);
        EXPECT_STREQ(e.name, "full");
        EXPECT_EQ(type, 1);

        FileSysHandler::media_removed(slot);
        EXPECT_EQ(server.mounted, "");
        EXPECT_EQ(h.readdir(&e), -1);
        FileSysHandler::mount_nfs(slot, "server", "//10.0.0.9/unknown", 500, 100);
        // A mount that failed leaves no volume, so the result is the one for an unknown name.
        EXPECT_EQ(h.open("/server/full"), -2);
        EXPECT_EQ(h.opendir("/card1/"), 0);
        // A handle on a card can be listed, but has neither the extended listing nor the probe.
        EXPECT_EQ(h.readdirplus(&e, &type), -1);
        EXPECT_EQ(h.probe_nfs("full"), -2);
    });
}

}  // namespace mv
