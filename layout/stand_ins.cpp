// Stands in for what the layouts can't do yet. Whoever builds a piece takes it out of here.
#include "layout/stand_ins.h"

#include "fs/streams/file_stream.h"
#include "layout/layout_mgr.h"
#include "libmv/protocols/gpo_mgr.h"
#include "zyk/kprintf.h"

namespace mv {

int readGpioConfig(EStreamBuf*, u32, char*) {
    puts("Triggers of outputs are not there yet");
    return -1;
}

// There is no manifest: the digest files are read each time.
bool ImageManifest::getBackgroundPath(const u8 digest[32], char* path) {
    for (u32 slot = 1; slot <= 8; ++slot) {
        char text[65] = {};
        u8 found[32];
        EFileBuf file;
        ksnprintf(path, BACKGROUND_PATH_SIZE, "cf:background_%d.sha256", slot);
        if (file.open(path, 'r') == 0) file.xsgetn(text, 64);
        file.close();
        ksnprintf(path, BACKGROUND_PATH_SIZE, "cf:background_%d.bmp", slot);
        if (hex_decode32(found, text) && bytes32_equal(found, digest)) return true;
    }
    return false;
}

}  // namespace mv
