// The menu of a panel with a few characters and keys: a tree of items that show themselves, take the keys and
// say which item comes next (null: the menu closes). Display, values and commands are small objects of the
// caller.
#pragma once
#include "lib/util/types.h"

namespace mv {

class PanelDisplay {
  public:
    virtual void draw(const char* text, u32 offset) = 0;  // from this character on

  protected:
    ~PanelDisplay() = default;
};

// An item's position is 0 without a parent, else its parent's plus 1.
class PanelGetter {
  public:
    virtual s32 get(u32 position) = 0;

  protected:
    ~PanelGetter() = default;
};

class PanelSetter {
  public:
    virtual s32 set(u32 position, s32 value) = 0;  // nobody looks at the result

  protected:
    ~PanelSetter() = default;
};

class PanelAction {
  public:
    virtual s32 run() = 0;

  protected:
    ~PanelAction() = default;
};

// The same over plain functions, which may be set later.
struct PanelFunctionGetter final : PanelGetter {
    explicit PanelFunctionGetter(s32 (*f)(u32 position) = nullptr) : function(f) {}
    s32 (*function)(u32 position);
    s32 get(u32 position) override { return function(position); }
};
struct PanelFunctionSetter final : PanelSetter {
    explicit PanelFunctionSetter(s32 (*f)(u32 position, s32 value) = nullptr) : function(f) {}
    s32 (*function)(u32 position, s32 value);
    s32 set(u32 position, s32 value) override { return function(position, value); }
};
struct PanelFunctionAction final : PanelAction {
    explicit PanelFunctionAction(s32 (*f)() = nullptr) : function(f) {}
    s32 (*function)();
    s32 run() override { return function(); }
};

class PanelMenuItem {
  public:
    // The item follows its parent: selecting the parent leads to it.
    explicit PanelMenuItem(const char* label, PanelMenuItem* parent = nullptr);

    virtual void show() {}
    virtual void up() {}
    virtual void down() {}
    virtual const char* getLabel() { return _label; }
    virtual PanelMenuItem* select();
    virtual PanelMenuItem* back();
    virtual void setMenu(PanelMenuItem* menu);  // the sub-menu that lists the item
    virtual PanelMenuItem* getMenu() { return _menu; }
    virtual void setChild(PanelMenuItem* item) { _child = item; }
    virtual void setParent(PanelMenuItem* item) { _parent = item; }
    virtual PanelMenuItem* getChild() { return _child; }
    virtual PanelMenuItem* getParent() { return _parent; }
    virtual u32 getLevel() { return _level; }
    virtual PanelMenuItem* activate() { return this; }
    virtual void commit() {}
    virtual void leave() {}
    virtual void reset() {}

  protected:
    ~PanelMenuItem() = default;

  private:
    char _label[5];
    PanelMenuItem* _menu = nullptr;
    PanelMenuItem* _parent;
    PanelMenuItem* _child = nullptr;
    u32 _level;
};

class PanelActionItem final : public PanelMenuItem {
  public:
    PanelActionItem(const char* label, PanelAction* action) : PanelMenuItem(label), _action(action) {}

    PanelMenuItem* activate() override;
    void commit() override;

  private:
    PanelAction* _action;  // may be null
};

class PanelSubMenu final : public PanelMenuItem {
  public:
    static constexpr u32 MAX_CHILDREN = 32;
    // The children end with a null.
    PanelSubMenu(const char* label, PanelMenuItem* const* children, PanelDisplay* display);

    PanelMenuItem* current() { return _children[_cursor]; }

    void show() override;
    void up() override;
    void down() override;
    PanelMenuItem* select() override;
    void reset() override { _cursor = 0; }

  private:
    u32 _count = 0;
    u32 _cursor = 0;
    PanelMenuItem* _children[MAX_CHILDREN] = {};
    PanelDisplay* _display;
};

class PanelNumberItem final : public PanelMenuItem {
  public:
    PanelNumberItem(const char* label, s32 minimum, s32 maximum, PanelMenuItem* parent, PanelSetter* store,
                    PanelGetter* load, PanelDisplay* display);

    void show() override;
    void up() override;
    void down() override;
    PanelMenuItem* activate() override;
    void commit() override;

  private:
    s32 _value, _minimum, _maximum;
    PanelSetter* _store;  // may be null, as may _load
    PanelGetter* _load;
    PanelDisplay* _display;
};

struct PanelChoice {
    u32 value;
    const char* label;
};

class PanelChoiceItem final : public PanelMenuItem {
  public:
    PanelChoiceItem(const char* label, PanelMenuItem* parent, const PanelChoice* choices, u32 count,
                    PanelSetter* setter, PanelGetter* getter, PanelDisplay* display);

    void show() override;
    void up() override;
    void down() override;
    PanelMenuItem* activate() override;
    void commit() override;

  private:
    const PanelChoice* _choices;
    u32 _index = 0;
    u32 _count;
    PanelSetter* _setter;  // may be null, as may _getter
    PanelGetter* _getter;
    PanelDisplay* _display;
};

}  // namespace mv
