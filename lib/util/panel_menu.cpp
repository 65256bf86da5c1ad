#include "lib/util/panel_menu.h"

#include "lib/util/text.h"

namespace mv {

PanelMenuItem::PanelMenuItem(const char* label, PanelMenuItem* parent)
    : _parent(parent), _level(parent ? parent->getLevel() + 1 : 0) {
    strrcpy(_label, label, sizeof _label);
    if (parent) parent->setChild(this);
}

PanelMenuItem* PanelMenuItem::select() {
    commit();
    if (_child) return _child->activate();
    leave();
    return back();
}

PanelMenuItem* PanelMenuItem::back() {
    reset();
    return _menu ? _menu->activate() : nullptr;
}

void PanelMenuItem::setMenu(PanelMenuItem* menu) {
    _menu = menu;
    if (_child) _child->setMenu(menu);
}

PanelMenuItem* PanelActionItem::activate() {
    commit();
    leave();
    return getMenu() ? getMenu()->back() : nullptr;
}

void PanelActionItem::commit() {
    if (_action) _action->run();
}

PanelSubMenu::PanelSubMenu(const char* label, PanelMenuItem* const* children, PanelDisplay* display)
    : PanelMenuItem(label), _display(display) {
    for (; _count < MAX_CHILDREN && children[_count]; ++_count) {
        _children[_count] = children[_count];
        _children[_count]->setMenu(this);
    }
}

void PanelSubMenu::show() { _display->draw(current() ? current()->getLabel() : "NULL", 0); }
void PanelSubMenu::up() {
    if (_count) _cursor = (_cursor + _count - 1) % _count;
}
void PanelSubMenu::down() {
    if (_count) _cursor = (_cursor + 1) % _count;
}
PanelMenuItem* PanelSubMenu::select() { return current() ? current()->activate() : nullptr; }

PanelNumberItem::PanelNumberItem(const char* label, s32 minimum, s32 maximum, PanelMenuItem* parent,
                                 PanelSetter* store, PanelGetter* load, PanelDisplay* display)
    : PanelMenuItem(label, parent),
      _value(minimum),
      _minimum(minimum),
      _maximum(maximum),
      _store(store),
      _load(load),
      _display(display) {}

void PanelNumberItem::show() {
    s32 shown = _value;
    while (shown >= 10000) shown /= 10;  // the panel has room for four digits
    _display->draw(number_text(shown), 0);
}

void PanelNumberItem::up() { _value = _value >= _maximum ? _minimum : _value + 1; }
void PanelNumberItem::down() { _value = _value <= _minimum ? _maximum : _value - 1; }

PanelMenuItem* PanelNumberItem::activate() {
    if (_load) _value = _load->get(getLevel());
    return this;
}

void PanelNumberItem::commit() {
    if (_store) _store->set(getLevel(), _value);
}

PanelChoiceItem::PanelChoiceItem(const char* label, PanelMenuItem* parent, const PanelChoice* choices,
                                 u32 count, PanelSetter* setter, PanelGetter* getter, PanelDisplay* display)
    : PanelMenuItem(label, parent),
      _choices(choices),
      _count(count),
      _setter(setter),
      _getter(getter),
      _display(display) {}

void PanelChoiceItem::show() {
    if (_count) _display->draw(_choices[_index].label, 0);
}
void PanelChoiceItem::up() {
    if (_count) _index = (_index + _count - 1) % _count;
}
void PanelChoiceItem::down() {
    if (_count) _index = (_index + 1) % _count;
}

PanelMenuItem* PanelChoiceItem::activate() {
    if (!_getter) return this;
    const u32 value = u32(_getter->get(getLevel()));
    u32 row = 0;
    while (row < _count && _choices[row].value != value) ++row;
    _index = row < _count ? row : 0;
    return this;
}

void PanelChoiceItem::commit() {
    if (_setter && _count) _setter->set(getLevel(), s32(_choices[_index].value));
}

}  // namespace mv
