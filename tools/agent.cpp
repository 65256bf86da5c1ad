/*
 * Carries out commands that read and set a peer's objects and list its alarms. The words of a
 * command are turned into an object, one instance number and a value; these go out as a binary
 * request, and the reply comes back as text for the user. What can't be done is thrown as an
 * exception with a message to show. Alarm tables take a path of their own: they arrive whole, a
 * byte for each entry, and each entry that is set becomes a line. No state is kept between calls.
 */
#include "tools/agent.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <iomanip>
#include <sstream>

#include "lib/util/bytes.h"
#include "snmp/object_list.h"
#include "tools/services.h"

namespace tools {

using mv::SnmpObjectInfo;

// ---- The channels

static VaridReply request(Peer& peer, char kind, unsigned id, unsigned instance, size_t length,
                          const std::string& data) {
    // Nine bytes: the kind, two zeros, then id, instance and length with two bytes each. The reply
    // is read by the same layout, with the result in byte 1 and the length in bytes 7 and 8.
    const std::string header =
        std::string{kind, 0, 0} + big_endian(id, 2) + big_endian(instance, 2) + big_endian(length, 2);
    const std::string reply = peer.ask(VARID_CHANNEL, header + data);
    // The result is signed, so 0xFE is -2. The length counts one byte more than the value: 5 gives
    // the four bytes of a number. A length of 0 wraps to a huge count, which substr cuts at the
    // reply's end.
    return {int8_t(reply.at(1)), reply.substr(header.size(), mv::load_be16(&reply.at(7)) - 1u)};
}
VaridReply varid_get(Peer& peer, unsigned id, unsigned instance) {
    return request(peer, 0, id, instance, 255, "");
}
VaridReply varid_set(Peer& peer, unsigned id, unsigned instance, const std::string& value) {
    return request(peer, 1, id, instance, value.size(), value);
}

// The id must be that of a known object with two indexes, as the entry count is the product of
// their sizes. The request has a zero byte for each entry behind its 12-byte header, and the same
// header is cut from the reply.
std::string alarm_table(Peer& peer, unsigned id) {
    const auto& sizes = mv::snmp_object_info(id)->index.sizes;
    const std::string header = big_endian(id, 8) + big_endian(0, 4);
    return peer.ask(TRAP_CHANNEL, header + std::string(sizes[0] * sizes[1], 0)).substr(header.size());
}

// ---- Objects

[[noreturn]] static void refuse(const std::string& why) { throw std::runtime_error(why); }

// The whole word must be a decimal number that fits: "-5" passes, while "12a", "+5", an empty word
// and 3000000000 give nothing. The terminating zero of the string is what shows that no character
// is left over.
static std::optional<int32_t> integer(const std::string& word) {
    int32_t value;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    return error == std::errc() && !*end ? std::optional(value) : std::nullopt;
}

static const SnmpObjectInfo* find(const std::string& word) {
    // An empty optional equals no id, so a word that is no number can match by name only. The
    // pointer returned leads into the table itself.
    for (const SnmpObjectInfo& object : mv::SNMP_OBJECTS)
        if (word == object.name || integer(word) == object.id) return &object;
    return nullptr;
}
// A number that belongs to no object passes too; object_of then refuses it with a message.
bool names_object(const std::string& word) { return find(word) || integer(word); }

static const SnmpObjectInfo& object_of(const std::string& word) {
    if (!find(word)) refuse("There is no object " + word + ".");
    return *find(word);
}

static std::string range_of(const SnmpObjectInfo& o) {
    return o.is_text     ? "text"
           : !o.writable ? "number"
                         : std::to_string(o.least) + " to " + std::to_string(o.most);
}

// A list is narrowed to what has the command's word in it, in either case.
static bool is_asked_for(const std::string& text, const Words& command) {
    // The first word is the command itself, so with fewer than two words everything is listed.
    return command.size() < 2 || strcasestr(text.c_str(), command[1].c_str());
}

std::string list_objects(Peer&, const Words& words) {
    std::ostringstream list;
    for (const SnmpObjectInfo& o : mv::SNMP_OBJECTS)
        if (is_asked_for(o.name, words))
            list << std::right << std::setw(3) << o.id << "  " << std::left << std::setw(41) << o.name
                 << std::setw(26) << o.index.text << std::setw(26) << range_of(o)
                 << (o.agent_gets()   ? "get"
                     : o.agent_sets() ? "set"
                                      : "-")
                 << "\n";
    return list.str();
}

// Folds the indexes into one number, with the first varying fastest. With sizes 4 and 3, the
// indexes 1 and 2 give 2 * 4 + 1 = 9. An object without indexes has just instance 0.
static unsigned instance_of(const SnmpObjectInfo& object, const Words& indexes) {
    const mv::IndexForm& form = object.index;
    const std::string usage =
        object.name +
        (form.count ? " has these indexes, each from 0 to below its size: " + std::string(form.text) + "."
                    : " has no index.");
    if (indexes.size() != form.count) refuse(usage);
    unsigned instance = 0;
    for (size_t n = form.count; n-- > 0;) {
        // A word that is no number becomes -1, and as an unsigned number any negative one is huge,
        // so one comparison refuses them all.
        const unsigned index = unsigned(integer(indexes[n]).value_or(-1));
        if (index >= form.sizes[n]) refuse(usage);
        instance = instance * form.sizes[n] + index;
    }
    return instance;
}

// The caller must supply at least the command and the object; the words after them are the
// indexes.
std::string get_object(Peer& peer, const Words& words) {
    const SnmpObjectInfo& object = object_of(words[1]);
    const VaridReply reply =
        varid_get(peer, object.id, instance_of(object, {words.begin() + 2, words.end()}));
    if (reply.result) refuse("The agent may not read " + std::string(object.name) + ".");
    // A number comes as four bytes, most significant first, and is shown signed: FFFFFFFF gives
    // -1.
    return (object.is_text ? reply.value : std::to_string(int32_t(mv::load_be32(reply.value.data())))) + "\n";
}

// The last word is the value and those between object and value are the indexes, so at least three
// words are needed.
std::string set_object(Peer& peer, const Words& words) {
    constexpr int BAD_VALUE = -2;
    const SnmpObjectInfo& object = object_of(words[1]);
    const unsigned instance = instance_of(object, {words.begin() + 2, words.end() - 1});
    const std::optional<int32_t> number = integer(words.back());
    // For a numeric object, a word that is no number is sent as an empty value, so the peer's
    // result decides what the user is told.
    const std::string value = object.is_text ? words.back() : number ? big_endian(uint32_t(*number), 4) : "";
    const int result = varid_set(peer, object.id, instance, value).result;
    // This result has to be tested first, since the next line takes every result but 0.
    if (result == BAD_VALUE) refuse(object.name + (" takes " + range_of(object)) + ".");
    if (result) refuse("The agent may not set " + std::string(object.name) + ".");
    return "";
}

// ---- Alarms

// clang-format off
static constexpr struct {
    unsigned table, first, count;  // the indexes of several are numbered from 1
    const char* text;
} meanings[] = {
    {501,  0,  1, "video loss"},
    {501,  1,  1, "video frozen"},
    {501,  2,  1, "video black"},
    {501,  3,  1, "motion detected"},
    {505,  4, 16, "audio over-level, channel"},
    {505, 20, 16, "audio silence, channel"},
    {505, 44, 16, "audio loss, channel"},
    {507,  0,  1, "link down"},
    {507,  1,  1, "receive link errors"},
    {509,  4,  4, "loss of CC"},
    {509,  8,  4, "loss of T"},
    {509, 12, 16, "loss of 708 caption service"},
    {509, 28,  1, "AFD changed"},
    {509, 29,  1, "loss of AFD"},
    {509, 32,  1, "loss of CC waveform"},
    {509, 33,  1, "loss of program rating"},
    {509, 34,  1, "program rating changed"},
    {509, 35,  1, "loss of source ID"},
    {509, 36,  1, "loss of VITC"},
    {509, 37,  1, "loss of VITC waveform"},
    {509, 38,  1, "loss of WSS"},
    {509, 39,  1, "loss of XDS"},
    {509, 41,  1, "loss of teletext"},
    {509, 43,  1, "video type changed"},
    {509, 44,  1, "macroblocking"},
    {509, 45,  6, "SCTE-104 GPI"},
    {509, 51,  1, "loss of NAES source"},
    {509, 52,  1, "loss of NAES data"},
    {509, 53,  1, "loss of AMOL source"},
    {509, 54,  1, "loss of AMOL data"},
    {509, 55,  1, "loss of watermark"},
    {509, 56,  1, "NAES code mismatch"},
    {509, 57,  1, "AMOL code mismatch"},
    {509, 58,  1, "watermark code mismatch"},
    {511,  0,  8, "loss of coded audio, pair"},
    {511,  8,  8, "coded audio changed, pair"},
    {513,  0, 16, "loudness over-level, programme"},
    {513, 16, 16, "loudness silence, programme"},
    {515,  0,  1, "link down"},
    {515,  1,  1, "receive link errors"},
    {519,  0,  6, "time code GPI"},
    {519,  7,  1, "video type mismatch"},
};
static constexpr const char* scte104_messages[] = {  // of table 519, from index 8 on
    "program start", "program end", "chapter start", "chapter end", "provider ad start", "provider ad end",
    "distributor ad start", "distributor ad end", "placement opportunity start", "placement opportunity end",
    "web restrict", "regional blackout", "splice start normal", "splice start immediate", "splice end normal",
    "splice end immediate", "splice cancel", "break start", "break end",
};
// clang-format on

static std::string meaning(unsigned table, unsigned index) {
    // An index below 8 wraps to a huge number and fails the comparison, so index 7 goes on to the
    // table above. Index 10 gives "chapter start".
    if (table == 519 && index - 8 < std::size(scte104_messages))
        return std::string(": SCTE-104 ") + scte104_messages[index - 8];
    // The same wrapping keeps out indexes below a row's first. Index 22 of table 505 is 2 behind
    // 20, so it reads "audio silence, channel 3".
    for (const auto& m : meanings)
        if (m.table == table && index - m.first < m.count)
            return std::string(": ") + m.text +
                   (m.count > 1 ? " " + std::to_string(index - m.first + 1) : "");
    // An entry without a meaning is still listed, by its numbers alone.
    return "";
}

std::string list_alarms(Peer& peer, const Words& words) {
    std::string list;
    for (const unsigned table : mv::ALARM_TABLES) {
        const mv::IndexForm& form = mv::snmp_object_info(table)->index;
        const char* const row = std::strstr(form.text, "port") ? "port " : "input ";
        const std::string entries = alarm_table(peer, table);
        for (unsigned k = 0; k < entries.size(); ++k) {
            if (!entries[k]) continue;
            std::ostringstream line;
            // Inputs and ports are shown from 1, indexes from 0. If the first size were 60, entry
            // 64 would be index 4 of input 2.
            line << row << k / form.sizes[0] + 1 << ", table " << table << ", index " << k % form.sizes[0]
                 << meaning(table, k % form.sizes[0]) << "\n";
            // The finished line is searched, so the command's word may be part of the meaning as
            // well as a number.
            if (is_asked_for(line.str(), words)) list += line.str();
        }
    }
    return list;
}

}  // namespace tools
