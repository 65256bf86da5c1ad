// A scaler without hardware, which records what it is told, and the fixture that reads its console lines.
#pragma once
#include <map>
#include <sstream>
#include <vector>

#include "scaler/api/mv_scaler_top.h"
#include "tests/support/card_test.h"

namespace mv {

using namespace MVScalerTopType;

class RecordingScaler : public MVScalerTop {
  public:
    struct Write {
        u32 reg;
        u64 value;
    };

    // Those of an output scaler of the card.
    std::map<u32, u64> readable{{0, 1},          {1, 0x020A00DD},  {2, 0x00080100},  {3, 0x01000100},
                                {4, 0x000D000D}, {5, 0x20},        {7, 0xDD028F3C},  {8, 0x20402020},
                                {11, 0x80},      {12, 0x00110012}, {13, 0x00200018}, {15, 0xFCF50808}};
    std::vector<u32> reads;
    std::vector<Write> written;
    std::string calls;  // of the operations that move blocks

    // Starts it with the registers' configuration, changed by `change`.
    void start(void (*change)(Config&) = nullptr) {
        Config config;
        readConfiguration(&config);
        if (change) change(config);
        setConfiguration(&config);
        reads.clear();
    }

    // "REGISTER=HEX ..." since the last call.
    std::string writes() {
        std::ostringstream text;
        for (const Write& w : written)
            text << (text.tellp() ? " " : "") << std::dec << w.reg << '=' << std::hex << w.value;
        written.clear();
        return text.str();
    }

    Shadow shadow(u32 p) const {
        Shadow all;
        FullScaleSettings stages = all.stages();
        getFullScaleSettings(p, &stages);
        return all;
    }

    void writeReg(u32 reg, u64 value) override { written.push_back({reg, value}); }
    void writeRegFifo(u32 reg, u32 count, const u64* words) override {
        calls += "fifo ";
        for (u32 i = 0; i < count; ++i) writeReg(reg, words[i]);
    }
    void writeRegBlock(u32 reg, u32 count, const u32* words, u32 wrap) override {
        calls += "block ";
        for (u32 i = 0; i < count; ++i) writeReg(reg + i % (wrap + 1), words[i]);
    }
    void dmaWriteMVScalerBlock(u32 reg, u32 count, void* words, u32 chunk) override {
        calls += "dma" + std::to_string(chunk) + " ";
        for (u32 i = 0; i < count; ++i) writeReg(reg, static_cast<u64*>(words)[i]);
    }
    u64 readReg(u32 reg) override {
        reads.push_back(reg);
        return readable[reg];
    }
    bool capabilityFlag() override { return true; }
};

inline void as_input_scaler(Config& c) {
    c.IncSDRAMRport = c.IncPipeline = c.IncBorder = c.IncOSD = false;
    c.SDRAMNumWPageBits = 17;
    c.SDRAMWportPixelsPerBurst = 32;
}

class ScalerTest : public CardTest {
  protected:
    // The console since the last call, each "Scaler:KIND:FILE:LINE: " cut down to "KIND ".
    static std::string said() {
        std::string text = lines();
        clear_console();
        for (size_t at; (at = text.find("Scaler:")) != text.npos;) {
            const size_t file = text.find(":scaler/api/mv_scaler_top", at);
            if (file == text.npos) break;
            text.replace(at, text.find(": ", file) + 1 - at, text.substr(at + 7, file - at - 7));
        }
        return text;
    }

    // Runs the body with `scaler` started as an output scaler; it must leave nothing unread on the console.
    void run_started(Body body) {
        run([&] {
            scaler.start();
            clear_console();
            body();
            EXPECT_EQ(said(), "");
        });
    }

    static inline const std::string OUT_OF_BOUNDS = "ERROR Pipeline index out of bounds!\n";
    static inline const std::string UNSUPPORTED =
        "WARNING Pipeline index is not supported by configuration!\n";

    RecordingScaler scaler, other;
};

}  // namespace mv
