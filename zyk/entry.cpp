// The runtime's entry point. It lies apart, so that what only starts the kernel does not link `main`.
#include "board/door.h"
#include "zyk/interrupts/exception.h"
#include "zyk/kernel.h"

namespace mv {

void entry(int argc, char** argv, char** envp, void* auxv, void* device_tree) {
    exception_vectors_install();
    boot_envp = envp;
    boot_auxv = auxv;
    boot_device_tree = device_tree;
    main(argc, argv, envp);
    for (;;) cpu_nap();
}

}  // namespace mv
