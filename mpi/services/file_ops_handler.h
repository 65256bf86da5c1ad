// The other core's access to the CompactFlash card, one file and one directory at a time, and its site
// commands, which reload fonts and pictures and start captures. A font's slot is locked while its file is
// open.
#pragma once
#include "fs/objects/fat_filesys.h"
#include "lib/util/mutex.h"
#include "mpi/services/prot_shm.h"

namespace mv {

class FileOpsHandler final : public ProtShmHandler {
  public:
    void init() override;
    u8 handle(ProtShmPacket& packet) override;
    static void siteCommand(const char* command, const char* parameter, char* reply);  // of REPLY_BYTES

  private:
    u8 readDirectory(ProtShmPacket& packet);
    u8 openFile(char mode, const char* path);
    u8 closeFile();
    u8 readFile(ProtShmPacket& packet);
    u8 writeFile(ProtShmPacket& packet);
    bool procureFontFile(const char* path);  // false: it is a font's, and somebody else has the slot
    void releaseFontFile();

    ZYKRecursiveMutex _mutex;
    FATFilesys _filesys;
    EFileStream _file;
    FATDir _dir;
    bool _fontHeld = false;
    u32 _fontSlot = 0;
    u8 _buffer[4096];
};

}  // namespace mv
