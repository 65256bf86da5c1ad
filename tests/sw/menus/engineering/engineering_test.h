// A started card on which the test itself runs the menu's entries, without the long lists around them.
#pragma once
#include <sstream>

#include "bsp/serial/serial_ports.h"
#include "sw/menus/engineering/engineering_menu.h"
#include "tests/support/controlled_card.h"

namespace mv {

class EngineeringTest : public ControlledCard {
  protected:
    using Answers = std::vector<std::string>;
    static Answers split(const std::string& keys) {  // each ends with a '/'
        Answers answers;
        std::istringstream stream(keys);
        for (std::string answer; std::getline(stream, answer, '/');) answers.push_back(answer);
        return answers;
    }

    template <auto action>  // that no menu lists
    static constexpr MenuItem entry_for = {"", MenuItem::ACTION, mv::run<action>};

    // What the entry prints. Answers that it doesn't ask for are left over; it must not ask for more.
    static std::string use(const MenuItem& entry, const Answers& answers) {
        constexpr char END = '\1';  // which no prompt takes for a character
        park_menu_thread();
        clear_console();
        for (const std::string& answer : answers) type(answer + "\r");
        type({END});
        entry.handler(&entry);
        while (menu_poll_char() != END) cpu_relax();
        serial_port_tx_flush(MENU_PORT);
        return lines();
    }
    // The same by the keys that are typed in "Engineering/Debug": "19/3/1/0/".
    static std::string page(const std::string& keys) {
        Answers answers = split(keys);
        const MenuItem& entry = find(answers);
        return use(entry, answers);
    }
    static const MenuItem& find(Answers& answers) {  // takes those that lead to it
        const MenuItem* item = &engineering_menu;
        for (; item->kind == MenuItem::SUB_MENU; answers.erase(answers.begin()))
            item = item->children[std::stoi(answers.at(0)) - 1];
        return *item;
    }

    struct Case {
        const char *keys, *shown;
    };
    static void expect_pages(std::initializer_list<Case> cases) {
        for (const Case& c : cases) expect_in(page(c.keys), c.shown);
    }
    static void expect_in(const std::string& text, const std::string& part) {
        EXPECT_NE(text.find(part), std::string::npos) << part << "\nis not in\n" << text;
    }

  private:
    static void park_menu_thread() {  // or it would take the keys
        static bool parked;
        static constexpr MenuItem park = {"", MenuItem::ACTION, mv::run<[] {
                                              for (parked = true;;) sleep_s(3600);
                                          }>};
        static constexpr MenuItem root = {.label = "", .children = {&park}};
        if (parked) return;
        menu_set_root(&root);
        for (type("x\r1\r"); !parked;) sleep_ms(10);
        serial_port_tx_flush(MENU_PORT);
    }
};

}  // namespace mv
