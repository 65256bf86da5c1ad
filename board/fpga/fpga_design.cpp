#include "board/fpga/fpga_design.h"

#include "board/card.h"

namespace board {

// clang-format off
static constexpr FpgaDesign designs[] = {
    { 5, 2, 18, 4, 2, 12, 1},  // first: for products that are not listed
    { 2, 1, 32, 8, 2,  2, 2},
    { 3, 1, 18, 8, 2,  2, 2},
    { 4, 1, 32, 8, 2,  2, 2},
    { 6, 2,  4, 6, 1,  8, 0},
    { 7, 1,  4, 6, 1,  8, 0},
    { 8, 2, 18, 6, 2,  0, 0},
    { 9, 2, 16, 6, 2,  0, 0},
    {10, 1, 16, 6, 2,  0, 0},
    {11, 2, 16, 6, 2,  0, 0},
    {12, 2, 18, 6, 2,  0, 0},
    {13, 2, 16, 6, 2,  0, 0},
    {14, 1, 16, 6, 2,  0, 0},
    {15, 2, 16, 6, 2,  0, 0},
    {16, 2, 18, 4, 2, 12, 1},
    {17, 2,  8, 6, 1,  0, 0},
    {19, 2, 18, 4, 2, 12, 1},
    {20, 1, 32, 8, 2,  2, 2},
};
// clang-format on

std::span<const FpgaDesign> fpga_designs() { return designs; }

const FpgaDesign& fpga_design() {
    for (const FpgaDesign& design : designs)
        if (design.product == card_options().product) return design;
    return designs[0];
}

}  // namespace board
