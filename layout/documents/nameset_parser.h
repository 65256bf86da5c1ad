// Reads name sets into the store of names, for whoever runs a JsonParser with it. Both numbers count from 0,
// and a set's "index" stands before its names:
//     {"namesets": [{"index": 0, "name": "Studio", "names": [{"src": 0, "name": "Camera 1"}]}]}
#pragma once
#include "json/json_semantic.h"
#include "libmv/protocols/names.h"

namespace mv {

class NamesetParser final : public JsonSemantics {
  public:
    void startDocument() override;
    void endDocument(int status) override;
    void onPair(const json_token_t* name, const json_token_t* value, u32 number) override;
    void onObjectEnd(const json_context_t*) override;

  private:
    void forgetSource() {
        _sourceIndex = NAMES_PER_SET;
        *_pendingName = 0;
    }

    u32 _setIndex = NUM_NAMESETS, _sourceIndex = NAMES_PER_SET;  // none, which the store refuses
    char _pendingName[NAME_LENGTH + 1] = {};
};

}  // namespace mv
