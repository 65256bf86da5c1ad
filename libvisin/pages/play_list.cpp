#include "libvisin/pages/play_list.h"

#include <assert.h>

#include <span>

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv::visin {
namespace {

using playout_t = PlayList::playout_t;
using rows_t = std::span<playout_t>;

void clear(rows_t list) {
    for (playout_t& row : list) row = {};
}

playout_t plain_row(u32 index, s32 advance) {
    return {true, advance, false, 0, 0, index, index, 0, u16(index)};
}

// Fills in the advances until input and output are in step again. Returns the rows built.
rows_t build_cadence(rows_t list, u32 in, u32 out, bool* closed) {
    u32 count = 0, rest = 0;
    do {
        rest += out > in ? out - in : in - out;
        list[count] = plain_row(count, out > in ? rest < out : s32(rest / out + 1));
        rest %= out;
    } while (++count < list.size() && rest);
    *closed = !rest;
    return list.first(count);
}

// A faster output: a page shown the shortest time may be shown longer, one shown the longest time shorter.
void mark_runs(rows_t rows) {
    const auto run_at = [rows](u32 first) {
        u32 length = 1;
        while (first + length < rows.size() && !rows[first + length].advance) ++length;
        return length;
    };
    u32 shortest = ~0u, longest = 0;
    for (u32 i = 0; i < rows.size(); i += run_at(i)) {
        shortest = min(shortest, run_at(i));
        longest = max(longest, run_at(i));
    }
    for (u32 i = 0; i < rows.size(); i += run_at(i)) {
        if (run_at(i) == shortest) rows[i].repeatAdjust = -1;
        if (run_at(i) == longest) rows[i + longest - 1].dropAdjust = 1;
    }
}

// An output that is not faster: the smallest steps may grow, the largest shrink.
void mark_steps(rows_t rows) {
    s32 smallest = rows[0].advance, largest = smallest;
    for (const playout_t& row : rows) {
        smallest = min(smallest, row.advance);
        largest = max(largest, row.advance);
    }
    for (playout_t& row : rows) {
        if (row.advance == smallest) row.dropAdjust = 1;
        if (row.advance == largest) row.repeatAdjust = -1;
    }
}

// Tells for each row how far the output's time is beyond that of the page it reads, in microseconds.
template <class Visit>
void for_each_lag(rows_t rows, u32 in, u32 out, Visit visit) {
    s32 consumed = 0;
    for (u32 i = 0; i < rows.size(); ++i) {
        consumed += rows[i].advance;
        visit(i, s32(i * period_us(out)) - consumed * s32(period_us(in)));
    }
}

// The row that reads the youngest page.
void mark_sync_point(rows_t rows, u32 in, u32 out) {
    u32 youngest = 0;
    s32 least = 0;
    for_each_lag(rows, in, out, [&](u32 i, s32 lag) {
        if (lag < least) {
            least = lag;
            youngest = i;
        }
    });
    rows[youngest].syncPoint = true;
}

void print(rows_t rows, u32 in, u32 out) {
    for_each_lag(rows, in, out, [rows](u32 i, s32 lag) {
        const playout_t& row = rows[i];
        kprintf("[%2d] %2d %c%d%d %d\n", i, row.advance, row.syncPoint ? 'f' : '.', row.dropAdjust,
                -row.repeatAdjust, lag);
    });
    kprintf("\n");
}

}  // namespace

bool PlayList::buildPlayList(u32 in, u32 out, bool input_interlaced, bool output_interlaced, bool /*flag3*/,
                             playout_t* list, u32 play_list_size, bool* field_pair, bool debug) {
    assert(play_list_size > 0);
    rows_t rows(list, play_list_size);
    clear(rows);
    *field_pair = false;
    if (!in || !out) return false;

    bool closed;
    if (in == out && input_interlaced && output_interlaced) {
        *field_pair = true;
        closed = play_list_size >= 2;
        rows = rows.first(closed ? 2 : 1);
        rows[0] = plain_row(0, 1);
        rows[0].dropAdjust = 2;
        rows[0].repeatAdjust = -1;  // the second row then finds the wrong field, and repeats too
        if (closed) {
            rows[1] = plain_row(1, 1);
            rows[1].parityAdjust = -1;
        }
    } else {
        rows = build_cadence(rows, in, out, &closed);
        out > in ? mark_runs(rows) : mark_steps(rows);
    }
    mark_sync_point(rows, in, out);
    if (debug) print(rows, in, out);
    return closed;
}

// The 2:3 pull-down: four frames of two segments each become ten fields.
bool PlayList::build24psFTo60iPlayList(playout_t* list, u32 play_list_size, bool debug) {
    static constexpr s32 inc_seq[] = {1, 1, 1, 1, -1, 3, -1, 3, -1, 1};
    assert(play_list_size > 0);
    // clang-format off
    assert(play_list_size >= sizeof(inc_seq)/sizeof(*inc_seq));
    // clang-format on
    clear({list, play_list_size});
    const rows_t rows(list, std::size(inc_seq));
    for (u32 i = 0; i < rows.size(); ++i) rows[i] = plain_row(i, inc_seq[i]);
    rows[7].syncPoint = true;
    rows[4].dropAdjust = 2;
    rows[4].dropNext = 0;
    rows[9].dropAdjust = 2;
    rows[9].dropNext = 5;
    rows[2].repeatAdjust = -2;
    rows[2].repeatNext = 4;
    rows[7].repeatAdjust = -2;
    rows[7].repeatNext = 9;
    rows[5].parityAdjust = -1;
    rows[5].parityNext = 0;
    if (debug) print(rows, SEGMENTED_RATE, PULLDOWN_RATE);
    return true;
}

}  // namespace mv::visin
