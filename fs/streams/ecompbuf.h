// Streams that compress what is written and pass it on to another stream, or decompress what they read from
// it. The caller gives the buffers. Who writes an EAdhcBuf calls finish() before close(), else its stream has
// no end.
#pragma once
#include "fs/streams/adhc.h"
#include "fs/streams/lz.h"
#include "fs/streams/stream_buf.h"

namespace mv {

class ECompBuf : public EStreamBuf {
  public:
    ECompBuf(void* in, u32 in_size, void* out, u32 out_size, u32 putback_size_);

    int open(EStreamBuf* stream, char mode);  // 'r' decompresses
    int close();                              // -1 too when not everything went out
    virtual int finish() { return 0; }

    bool is_open() const override { return showmanyc(); }
    int showmanyc() const override;
    int underflow() override;
    int overflow(int c) override;
    int sync() override;

  protected:
    ~ECompBuf() = default;
    int send(u32 n);  // the first bytes of out_; returns n, or -1 from the first failure on

    virtual void init_encoder() = 0;
    virtual void init_decoder() = 0;
    // Lengths say what there is and come back as what was used. 0: go on, 1: the end, -1: an error; the last
    // two only when nothing came out.
    virtual int encode(const u8* in, u32* in_length, u8* out, u32* out_length) = 0;
    virtual int decode(const u8* in, u32* in_length, u8* out, u32* out_length) = 0;

    u8* const out_;
    const u32 out_size_;
    bool compress_ = false;

  private:
    int encode_some();
    void drop(u32 n);

    EStreamBuf* _stream = nullptr;
    bool _open = false;
    bool _at_end = true;
    bool _lost = false;
};

class EAdhcBuf final : public ECompBuf {
  public:
    using ECompBuf::ECompBuf;
    int finish() override;

  private:
    void init_encoder() override { adhc_init_encoder(&_coder); }
    void init_decoder() override { adhc_init_decoder(&_coder); }
    int encode(const u8* in, u32* in_length, u8* out, u32* out_length) override {
        adhc_encode(&_coder, in, in_length, out, out_length);
        return 0;
    }
    int decode(const u8* in, u32* in_length, u8* out, u32* out_length) override {
        return ahuff_decode(&_coder, in, in_length, out, out_length);
    }

    adhc_t _coder;
};

class ELzBuf final : public ECompBuf {
  public:
    ELzBuf(void* work, u32 work_size, void* in, u32 in_size, void* out, u32 out_size, u32 putback_size)
        : ECompBuf(in, in_size, out, out_size, putback_size), _work(work), _work_size(work_size) {}

  private:
    void init_encoder() override { lz_init_encoder(&_coder, _work, _work_size); }
    void init_decoder() override { lz_init_decoder(&_coder, _work, _work_size); }
    int encode(const u8* in, u32* in_length, u8* out, u32* out_length) override {
        return lz_encode(&_coder, in, in_length, out, out_length);
    }
    int decode(const u8* in, u32* in_length, u8* out, u32* out_length) override {
        return lz_decode(&_coder, in, in_length, out, out_length) ? -1 : 0;
    }

    void* _work;
    u32 _work_size;
    lz_t _coder;
};

}  // namespace mv
