// Snapshots of an object's settings, from which a layout is written out after its display's lock is released.
// An object embeds a record derived from NodeInfo, with copies of its own settings.
#pragma once
#include "lib/util/geometry/rect.h"

namespace mv {

class GraphicsNode;
class JsonWriter;

constexpr u32 NODE_NAME_SIZE = 32;

struct AspectRatio {
    u32 horizontal, vertical;  // 0: not given
    bool operator==(const AspectRatio&) const = default;
};

// The settings of a binding.
class DataProps {
  public:
    virtual void writeJson(JsonWriter& writer) const = 0;  // as members of the open object

  protected:
    ~DataProps() = default;
};

// What a data driver keeps for an object that it feeds.
class DataBinding {
  public:
    virtual u32 getTypeId() const = 0;        // the driver's
    virtual const DataProps* getProps() = 0;  // brought up to date

  protected:
    ~DataBinding() = default;
};

struct NodeInfo {
    virtual void writeJson(JsonWriter&) const {}  // the object's own members: "props", "theme"

    NodeInfo* next = nullptr;
    NodeInfo* firstChild = nullptr;
    GraphicsNode* node = nullptr;
    u32 typeId = 0;
    u32 id = 0;
    char name[NODE_NAME_SIZE + 1] = {};
    Rect rect = {};  // relative to the parent, unless that is a root
    s32 zOrder = 0;
    AspectRatio aspectRatio = {};
    const DataProps* data = nullptr;
};

}  // namespace mv
