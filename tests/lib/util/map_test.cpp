/*
 * Checks a map that keeps its pairs in a fixed pool and their order in a separate list. The
 * fixture lends both to the map, with room for three pairs and -1 as the value of a new key, and
 * keys() walks the list to show the order.
 */
#include "lib/util/containers/map.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

class MapTest : public CardTest {
  protected:
    using Map = MapBase<String<8>, int>;

    Pool<Map::pair, 3> pairs;
    FixedPList<3> order;
    Map map{&pairs, &order, -1};

    std::string keys() const {
        std::string all;
        for (plist_elem* e = plistHead(map.list); e; e = plistElemNext(e))
            all += static_cast<Map::pair*>(plistElemData(e))->first.str;
        return all;
    }
};

TEST_F(MapTest, KeepsItsKeysSortedAndReusesItsPairs) {
    map["c"] = 3;
    map["a"] = 1;
    // Reading a missing key with [] inserts it with the default and uses up a pair; findNode below
    // doesn't.
    EXPECT_EQ(map["b"], -1);
    EXPECT_EQ(map["c"], 3);
    EXPECT_EQ(keys(), "abc");
    EXPECT_EQ(map.findNode("d"), nullptr);

    map.erase("d");
    map.erase("a");
    // The pool was full until "a" was erased. String<8> holds 7 characters and the terminator, so
    // both long keys become "longer ".
    map["longer than it can be"] = 7;
    EXPECT_EQ(map["longer th"], 7);  // both are cut
    EXPECT_EQ(keys(), "bclonger ");
}

TEST_F(MapTest, AnExhaustedPoolPanics) {
    for (const char* key : {"a", "b", "c"}) map[key] = 0;
    expect_panic("abort", [&] { map["d"]; });
    EXPECT_TRUE(printed("assertion \"newp != 0\" failed")) << console();
}

}  // namespace
}  // namespace mv
