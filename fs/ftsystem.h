// What FreeType needs of a system without a heap: page memory, and a stream on the flash. The shared library
// calls none of this by itself: take a library from ft_library_new, never from FT_Init_FreeType, and open
// every face with ft_open_face. A library and its faces belong to one thread at a time.
#pragma once
#include <ft2build.h>
#include FT_FREETYPE_H

namespace mv {

void ft_system_init();        // each user may call it
FT_Library ft_library_new();  // null when memory is out
// The first face of a stream, which stays where it is until FT_Done_Face, or a failure, has closed it.
FT_Error ft_open_face(FT_Library library, FT_Stream stream, FT_Face* face);

// ---- Memory. Blocks come zeroed and take whole pages. Null: memory is out, and an old block stays.
FT_Memory FT_New_Memory();
void FT_Done_Memory(FT_Memory memory);
void* ft_alloc(FT_Memory, long size);
void* ft_realloc(FT_Memory, long cur_size, long new_size, void* block);  // blocks never shrink
void ft_free(FT_Memory, void* block);                                    // panics for any other pointer

FT_Error FT_Stream_Open(FT_Stream stream, const char* path);  // on a descriptor of fs/flash/flash.h

}  // namespace mv
