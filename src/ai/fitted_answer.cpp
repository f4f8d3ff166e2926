/*
 * Brings a JSON answer closer to the schema it was asked for, and separately rewrites its source
 * ids to the offered ones. One Fitter walks answer and schema together: the schema's type picks
 * the step, and object members and list entries are tested with SchemaCheck once they are fitted.
 * What can't be read mostly goes back as it came, so that a mismatch stays visible instead of
 * being covered up. The walk over source ids needs no schema.
 */
#include "ai/fitted_answer.h"

#include "ai/schema_check.h"
#include "core/text.h"

#include <boost/json.hpp>

#include <algorithm>
#include <cmath>
#include <map>

namespace vellamor::ai
{

namespace
{

// Nobody asks for so many; an answer without end is read no further.
constexpr std::size_t MOST_ENTRIES = 500;

// "Evidence limits" and "EVIDENCE_LIMITS", "007" and "7".
std::string only_letters(std::string_view code)
{
    const std::string plain = text::lower(text::without_marks(code));
    std::string letters;
    for (const std::string_view word : text::words(plain))
        letters += word;
    // With nothing but zeros the search gives npos, which min() turns into the whole length, so
    // "000" becomes empty. For "007" it gives 2 and "7" is left.
    letters.erase(0, std::min(letters.find_first_not_of('0'), letters.size()));
    return letters;
}

// Codes that come down to nothing match only when they are written alike; without that condition
// "0" and "00" would pass for the same code.
bool is_same_code(std::string_view one, std::string_view other)
{
    return one == other || (!only_letters(one).empty() && only_letters(one) == only_letters(other));
}

const Json* find_member(const boost::json::object& object, std::string_view name)
{
    if (const Json* member = object.if_contains(name))
        return member;
    // The loose comparison builds new strings for each member, so a very large object is searched
    // by exact name only.
    if (object.size() > MOST_ENTRIES)
        return nullptr;
    const auto found =
        std::ranges::find_if(object, [&](const auto& member) { return is_same_code(member.key(), name); });
    return found == object.end() ? nullptr : &found->value();
}

// Objects with a single member are opened one within another until a text or number appears.
// Lists, booleans, null and larger objects give an empty text, which fit_text() takes as
// unreadable.
std::string text_of(const Json& value)
{
    if (const auto* text = value.if_string())
        return std::string(*text);
    // A list of texts whose entries were written as objects: {"gancho": "…"}.
    if (const auto* object = value.if_object(); object && object->size() == 1)
        return text_of(object->begin()->value());
    return value.is_number() ? boost::json::serialize(value) : "";
}

// Made for one answer: left_out adds up over all its lists. It keeps a reference to the side
// fields and the addresses of schema nodes, so both must stay alive and in place while it works.
class Fitter
{
public:
    explicit Fitter(const Json& side_fields) : side_fields(side_fields) {}

    // `place` is the entry's position in the list around it and matters to objects only. Objects
    // within that entry start again at 0. A schema without a single type as text leaves the value
    // as it is.
    Json fit(const Json& value, const Json& schema, std::size_t place = 0)
    {
        const std::string type = text_at(schema, "/type").value_or("");
        if (type == "object")
            return fit_object(value, schema, place);
        if (type == "array")
            return fit_list(value, schema);
        if (type == "string")
            return fit_text(value, schema);
        if (type == "integer" || type == "number")
            return fit_number(value, type == "integer");
        if (type == "boolean" && value.is_string())
            return only_letters(value.get_string()) == "true";
        return value;
    }

    std::size_t left_out = 0;

private:
    Json fit_object(const Json& value, const Json& schema, std::size_t place)
    {
        const Json* properties = member_at(schema, "/properties");
        if (!properties || !properties->is_object())
            return value;
        const auto& members = properties->get_object();
        // The list alone, without the object around it.
        if (value.is_array() && members.size() == 1 && text_at(members.begin()->value(), "/type") == "array")
            return boost::json::object{{members.begin()->key(), fit(value, members.begin()->value())}};
        if (!value.is_object())
            return value;
        const auto required = texts_at(schema, "/required");
        bool has_any = false;
        boost::json::object fitted;
        // Unless the schema forbids other members, the copy starts with all of them, and the loop
        // below replaces or erases the ones it names. Otherwise it starts empty and unknown
        // members drop out.
        if (const Json* others = member_at(schema, "/additionalProperties"); !others || *others != false)
            fitted = value.get_object();
        for (const auto& member : members) {
            const std::string name(member.key());
            const Json* own = find_member(value.get_object(), name);
            Json read = own ? fit(*own, member.value()) : Json();
            const bool is_needed = std::ranges::find(required, name) != required.end();
            const bool is_usable = own && allows(member.value(), read);
            // Only what the answer itself brought counts here. Side fields and empty lists alone
            // would make an object out of an unrelated one.
            has_any = has_any || is_usable;
            // A needed member that is there but doesn't fit is kept if no side field can replace
            // it, so that the mismatch still shows. A missing needed list becomes an empty one,
            // and an optional member that doesn't fit is erased.
            if (is_usable || (own && is_needed && !has_side_field(name, place)))
                fitted[name] = std::move(read);
            else if (is_needed && has_side_field(name, place))
                fitted[name] = side_field(name, place);
            else if (is_needed && text_at(member.value(), "/type") == "array")
                fitted[name] = boost::json::array();
            else
                fitted.erase(name);
        }
        // Then it is about something else.
        return has_any ? Json(std::move(fitted)) : value;
    }

    bool has_side_field(std::string_view name, std::size_t place) const
    {
        return !side_field(name, place).is_null();
    }

    // A plain value serves every entry, while a list gives each place its own. A place beyond the
    // list's end gives null, which counts as having no side field.
    Json side_field(std::string_view name, std::size_t place) const
    {
        const Json* value = side_fields.is_object() ? side_fields.get_object().if_contains(name) : nullptr;
        if (!value || !value->is_array())
            return value ? *value : Json();
        return place < value->get_array().size() ? value->get_array()[place] : Json();
    }

    Json fit_list(const Json& value, const Json& schema)
    {
        const Json* items = member_at(schema, "/items");
        if (!items)
            return value;
        if (value.is_null())
            return boost::json::array();
        const boost::json::array entries = value.is_array() ? value.get_array() : boost::json::array{value};
        boost::json::array fitted;
        std::size_t unusable = 0;
        for (const Json& entry : entries) {
            if (fitted.size() + unusable == MOST_ENTRIES)
                break;
            // Unusable entries count towards the place too, so side values stay with their
            // entries: if the second of three is dropped, the third is still at place 2.
            Json read = fit(entry, *items, fitted.size() + unusable);
            if (allows(*items, read))
                fitted.push_back(std::move(read));
            else
                ++unusable;
        }
        // Then it is no list of such entries at all, as the first one shows.
        if (fitted.empty() && unusable > 0)
            return boost::json::array{entries.front()};
        left_out += unusable;
        return fitted;
    }

    static Json fit_text(const Json& value, const Json& schema)
    {
        const std::string text = text_of(value);
        // An empty text that was written as a text is a real value; one from any other kind of
        // value means that nothing could be read.
        if (text.empty() && !value.is_string())
            return value;
        const Json* choices = member_at(schema, "/enum");
        // The schema's own spelling is returned, not the answer's. A text that matches no choice
        // goes on unchanged and is left to the schema check.
        if (choices && choices->is_array())
            for (const Json& choice : choices->get_array())
                if (choice.is_string() && is_same_code(choice.get_string(), text))
                    return choice;
        return boost::json::string(text);
    }

    // Whole JSON numbers pass through untouched, since only texts and doubles are read. "3,5"
    // becomes 3.5, and for an integer 4.0 becomes 4 while 2.5 stays 2.5 for the check to reject.
    // The limit of 1e15 keeps the cast in range and whole doubles exact.
    static Json fit_number(const Json& value, bool is_whole)
    {
        std::optional<double> number;
        if (value.is_string()) {
            std::string text(text::trim(value.get_string()));
            std::ranges::replace(text, ',', '.');
            number = text::to_number<double>(text);
        } else if (value.is_double()) {
            number = value.get_double();
        }
        if (!number || !std::isfinite(*number) || std::abs(*number) > 1e15)
            return value;
        return is_whole && std::trunc(*number) == *number ? Json(static_cast<std::int64_t>(*number))
                                                          : Json(*number);
    }

    // Each schema node gets its check once, at first use, and keeps it under its address, so a
    // list of hundreds of entries doesn't build it again for each.
    bool allows(const Json& schema, const Json& value)
    {
        auto& check = checks[&schema];
        if (!check)
            check = std::make_unique<SchemaCheck>(schema);
        return check->allows(value);
    }

    const Json& side_fields;
    std::map<const Json*, std::unique_ptr<SchemaCheck>> checks;
};

// With "a1" on offer, "[Source:A1]" loses its brackets, becomes "source:a1" in small letters and
// matches the label "source:" with "a1". Without a match the text comes back as written, brackets
// included.
std::string known_source(std::string_view written, const std::vector<std::string>& source_ids)
{
    std::string_view id = text::trim(written);
    constexpr std::string_view AROUND = "[]()`'\"<> ";
    while (!id.empty() && AROUND.find(id.front()) != AROUND.npos)
        id.remove_prefix(1);
    while (!id.empty() && AROUND.find(id.back()) != AROUND.npos)
        id.remove_suffix(1);
    const std::string own = text::lower(id);
    for (const std::string& known : source_ids)
        for (const std::string_view label : {"", "source:", "source_id:", "fuente:"})
            if (own == std::string(label) + text::lower(known))
                return known;
    return std::string(written);
}

}

FittedAnswer fit_answer(Json answer, const Json& schema, const Json& side_fields)
{
    Fitter fitter(side_fields);
    Json value = fitter.fit(answer, schema);
    return {std::move(value), fitter.left_out};
}

void name_sources(Json& answer, const std::vector<std::string>& source_ids)
{
    constexpr std::size_t LONGEST_NAME = 20;
    const auto name = [&](Json& value) {
        if (value.is_string())
            value = boost::json::string(known_source(value.get_string(), source_ids));
    };
    if (auto* list = answer.if_array())
        for (Json& item : *list)
            name_sources(item, source_ids);
    auto* object = answer.if_object();
    if (!object)
        return;
    // Keys can't be changed in place, so the object is built anew under the proper names. If two
    // spellings of one name occur, the later value wins.
    boost::json::object named;
    for (auto& member : *object) {
        const bool may_be_one = member.key().size() < LONGEST_NAME;
        const bool is_one = may_be_one && is_same_code(member.key(), "source_id");
        const bool is_list = may_be_one && is_same_code(member.key(), "source_ids");
        Json& value = member.value();
        if (is_one || (is_list && value.is_string()))
            name(value);
        else if (is_list && value.is_array())
            std::ranges::for_each(value.get_array(), name);
        else
            name_sources(value, source_ids);
        named[is_one ? "source_id" : is_list ? "source_ids" : member.key()] = std::move(value);
    }
    *object = std::move(named);
}

}
