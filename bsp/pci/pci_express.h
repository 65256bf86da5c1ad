// The processor's two PCI Express controllers: each brings its link up, gets windows in the processor's and
// in the bus's address map, and makes everything behind it known to bsp/pci/pci.h.
#pragma once
#include "bsp/pci/pci.h"
#include "bsp/space.h"

namespace mv {

struct pex_controller {
    PCI::segment segment;  // first: the segment's operations find the controller by it
    u32 law_target;
    u32 ccsr_offset;
    u32 law_io, law_mem, law_pf;  // offsets of its local access windows
    const u8* intr_table;         // interrupt sources of the pins INTA to INTD
    space_t io, mem, pf;          // its windows in the processor's address map
    u64 bus_io, bus_mem, bus_pf;
    u64 cpu_io, cpu_mem, cpu_pf;
};

// Null when both records are taken.
pex_controller* pex_register_controller(u32 ccsr_offset, u32 law_target, u32 law_io, u32 law_mem, u32 law_pf);
pex_controller* pex_get_controller(u32 n);  // as registered, counted from 0
// Once for each controller, after the root of the address map is set. Without a link nothing is found.
void mpc86xx_pex_config(pex_controller* controller);

void pex_dump_registers(const pex_controller* controller);
void pex_dump_outbound(const pex_controller* controller, u32 window);

// As space_alloc, with a message when it fails. The range is only told there: it does not limit the
// placement.
int pex_alloc(space_t* node, const char* name, u64 size, u64 alignment, space_t* parent);
int pex_alloc_range(space_t* node, const char* name, u64 size, u64 alignment, u64 minimum, u64 maximum,
                    space_t* parent);

}  // namespace mv
