#include "core/text.h"
#include "privacy/detector/address_reader.h"

#include <algorithm>
#include <optional>

namespace vellamor::privacy
{

namespace
{

using Kind = AddressToken::Kind;

// Proposes rather too much, since whose home it is, and whether it is one, is judged by all that is said
// there.
class WayReader : AddressWords
{
public:
    using AddressWords::AddressWords;

    std::vector<Span> read() const
    {
        std::vector<Span> ways;
        for (std::size_t at = 0; at < tokens.size(); ++at) {
            const auto start = start_behind(at);
            if (!start)
                continue;
            const std::size_t end = end_of_way(*start);
            ways.push_back({token(*start).span.start, token(end - 1).span.end});
            at = end - 1;
        }
        return ways;
    }

    // Where the address ends that is told up to there.
    std::size_t end_behind(std::size_t place) const
    {
        const auto next =
            std::ranges::lower_bound(tokens, place, {}, [](const auto& token) { return token.span.start; });
        const std::size_t start = next - tokens.begin();
        const std::size_t end = end_with_parts(start, start);
        return end > start ? token(end - 1).span.end : place;
    }

    // Where the address begins that is told from there on: "vive en el albergue de la [calle Zorroaga 3]",
    // "recoger en el cuarto anillo, [condominio Los Tajibos]".
    std::size_t start_before(std::size_t place) const
    {
        constexpr std::size_t MOST_BEFORE = 12;
        const std::size_t first =
            std::ranges::lower_bound(tokens, place, {}, [](const auto& token) { return token.span.start; }) -
            tokens.begin();
        for (std::size_t at = first; at > 0 && first - at < MOST_BEFORE; --at) {
            const std::size_t before = at - 1;
            if (is_one_of(before, {"en", "desde"}))
                return at + is_article(at) < first &&
                               (is_mark(first - 1, ',') || is_word(before, "desde") || tells_living(before))
                           ? token(at).span.start
                           : place;
            if ((token(before).kind != Kind::WORD && !is_mark(before, ',')) ||
                is_one_of(before, {"su", "sus", "mi", "mis", "tu", "con", "y", "don", "doña", "casa"}))
                return place;
        }
        return place;
    }

private:
    static constexpr std::size_t MOST_WORDS_OF_PART = 18;

    // "vive con los abuelos en"
    bool tells_living(std::size_t at) const
    {
        constexpr std::size_t MOST_BETWEEN = 5;
        for (std::size_t by = 1; by <= std::min(at, MOST_BETWEEN) && !ends_sentence(at - by); ++by)
            if (has_role(at - by, LIVING))
                return true;
        return false;
    }

    // Where a way begins that this word announces, or begins itself.
    std::optional<std::size_t> start_behind(std::size_t at) const
    {
        // "vive sola en el pueblo, encima de la panadería", "dirección de mi padre, por si acaso: la segunda
        // casa…"
        if (has_role(at, LIVING)) {
            constexpr std::size_t MOST_BETWEEN = 10;
            for (std::size_t start = at + 1; start < at + MOST_BETWEEN && !ends_sentence(start); ++start)
                if (may_begin(start) && places_from(start) > 0)
                    return start;
            return std::nullopt;
        }
        // "la de la casa junto al arco", "en Finca 8, en el cuadrante, la casa que tiene un ancla"
        const bool leads_there =
            is_one_of(at, {"en", "a", "al", "de", "del", "desde", "hasta", "por", "es", "ye", "está"}) ||
            is_mark(at, ':') || is_mark(at, '"') || is_mark(at, ',') || is_mark(at, '(') || is_mark(at, '?');
        const std::size_t start = at + (leads_there || token(at).kind == Kind::LINE_END);
        // "va a ir a su casa, la que está pasando la cancha"
        const bool is_home = is_mark(at, ',') && at > 0 && has_role(at - 1, DWELLING) && tells_which(start);
        if ((start == at && at > 0) || !may_begin(start) || places_from(start) + is_home < 2 ||
            !(is_home || has_home(start)))
            return std::nullopt;
        return start;
    }

    bool ends_sentence(std::size_t at) const
    {
        return token(at).kind == Kind::LINE_END || is_mark(at, '.') || is_mark(at, ';') || is_mark(at, '?') ||
               is_mark(at, '!');
    }

    bool is_article(std::size_t at) const
    {
        return is_one_of(at, {"la", "el", "los", "las", "un", "una", "lo"});
    }

    bool is_of(std::size_t at) const { return is_word(at, "de") || is_word(at, "del"); }

    bool may_begin(std::size_t at) const
    {
        return token(at).kind == Kind::NUMBER ||
               (token(at).kind == Kind::WORD &&
                (is_article(at) || token(at).is_capitalised || is_beside_thing(at) || is_word(at - 1, "en") ||
                 has_role(at, DWELLING | STREET | PERHAPS_STREET | UNIT | ORDINAL | NUMERAL)));
    }

    // "encima de la", "al lado del", "frente a la", "pasando el", but not "junto al mar"
    bool is_beside_thing(std::size_t at) const
    {
        std::size_t near = at + is_word(at, "justo");
        if (is_word(near, "al") || is_word(near, "a"))
            near += 1 + is_word(near + 1, "la");
        else if (is_word(near, "en") && is_word(near + 1, "frente"))
            ++near;
        const bool is_arrival = near > at && is_word(near, "llegar");
        if (!has_role(near, NEAR) && !is_arrival)
            return false;
        const std::size_t next = near + 1 + is_word(near + 1, "mismo");
        if (is_mark(next, ','))
            return has_role(next + 1, NEAR);
        const bool is_joined = is_of(next) || is_one_of(next, {"a", "al", "por", "desde", "hacia"});
        std::size_t thing = next + is_joined;
        thing += is_article(thing);
        return thing > next && token(thing).kind == Kind::WORD &&
               !is_one_of(thing,
                          {"mar", "río", "rio", "monte", "campo", "playa", "hospital", "ambulatorio",
                           "centro", "consultorio", "trabajo", "cama", "mí", "mi", "su", "sus", "nosotros"});
    }

    // How much from there on tells a place, in this part and the next.
    std::size_t places_from(std::size_t start) const
    {
        const std::size_t end = end_of_part(start);
        const bool has_second = is_mark(end, ',') && goes_on(end + 1);
        std::size_t second = has_second ? end_of_part(end + 1) : end;
        if (has_second && is_mark(second, ',') && goes_on(second + 1))
            second = end_of_part(second + 1);
        std::size_t places = 0;
        std::size_t first = second;
        for (std::size_t at = second; at-- > start;)
            if (is_place(at)) {
                ++places;
                first = at;
            }
        // "La recogen en el portal de la calle…"
        constexpr std::size_t NEAR_START = 4;
        const bool is_told = start > 0 && is_word(start - 1, "en") && tells_living(start - 1);
        if (places == 0 || (is_article(start) && first >= start + NEAR_START && !is_told))
            return 0;
        // "la última casa", "la casa del arco, la que tiene la parra"
        return places + (has_role(start + 1, ORDINAL) || (has_second && tells_which(end + 1)));
    }

    // Not "el cajón de arriba, debajo de los talonarios"
    bool has_home(std::size_t start) const
    {
        const std::size_t end = end_of_part(start);
        const std::size_t second = is_mark(end, ',') ? end_of_part(end + 1) : end;
        for (std::size_t at = start; at < second; ++at)
            if (is_place(at) && has_role(at, DWELLING | STREET | PERHAPS_STREET | DISTANCE))
                return true;
        return false;
    }

    // "la del balcón azul", "el que tiene un tractor", "donde están los gansos"
    bool tells_which(std::size_t at) const
    {
        return (is_article(at) && (is_of(at + 1) || is_word(at + 1, "que"))) || is_word(at, "donde");
    }

    bool is_place(std::size_t at) const
    {
        constexpr std::size_t SHORT = 3;
        if (token(at).span.size() < SHORT)
            return false;
        const bool is_told =
            token(at + 1).kind == Kind::NUMBER || token(at + 1).is_capitalised || has_role(at + 1, NUMERAL);
        const bool is_measured = at > 0 && (token(at - 1).kind == Kind::NUMBER || has_role(at - 1, NUMERAL));
        return (has_role(at, DWELLING) && !is_anybodys(at)) ||
               (has_role(at, STREET | PERHAPS_STREET | UNIT) && is_told) ||
               (has_role(at, STREET | PERHAPS_STREET) && is_of(at + 1)) ||
               (is_word(at, "entre") && token(at + 1).kind == Kind::NUMBER) ||
               (is_word(at, "entrada") && at > 0 && has_role(at - 1, ORDINAL)) ||
               is_one_of(at, {"pista", "curva", "subida", "bajada", "esquina", "barriada", "donde"}) ||
               (has_role(at, DISTANCE) && is_measured) ||
               (has_role(at, SUFFIX) && at > 0 && (has_role(at - 1, DISTANCE) || is_word(at - 1, "al"))) ||
               (has_role(at, NEAR) && (is_beside_thing(at) || (at > 0 && is_beside_thing(at - 1))));
    }

    // "la casa de su madre", "el piso de abajo"
    bool is_anybodys(std::size_t dwelling) const
    {
        return is_of(dwelling + 1) && !is_of(dwelling + 3) &&
               is_one_of(dwelling + 2,
                         {"su", "sus", "mi", "mis", "tu", "alquiler", "acogida", "campo", "siempre", "los",
                          "arriba", "lado", "abajo", "enfrente", "atrás", "atras", "entrada"});
    }

    std::size_t end_of_part(std::size_t start) const
    {
        std::size_t end = start;
        while ((token(end).kind == Kind::WORD || token(end).kind == Kind::NUMBER) &&
               end - start < MOST_WORDS_OF_PART && !begins_other(end))
            ++end;
        return end;
    }

    // Speech has no commas: there somebody is spoken of again.
    bool begins_other(std::size_t at) const
    {
        if (at == 0)
            return false;
        const bool is_told = is_one_of(at - 1, {"que", "donde"});
        if (is_one_of(at, {"él", "vive", "viven", "vivía"}) || (has_role(at, ELSE) && !is_told))
            return true;
        if (is_word(at, "y"))
            return !has_role(at - 1, NUMERAL) && !has_role(at + 1, NUMERAL) &&
                   !token(at + 1).is_capitalised && !is_place(at + 1) && !is_place(at + 2) &&
                   token(at - 1).kind != Kind::NUMBER;
        if (is_word(at, "que"))
            return is_one_of(at + 1, {"le", "me", "nos"}) ||
                   (is_article(at + 1) && !has_role(at + 2, DWELLING));
        return is_word(at, "con") && is_one_of(at + 1, {"su", "sus", "mi", "don", "doña"});
    }

    // "antes del muelle caído", "después de la segunda quebrada"
    bool is_behind_thing(std::size_t at) const
    {
        const std::size_t thing = at + 2 + is_article(at + 2);
        return is_one_of(at, {"antes", "después", "despues"}) && is_of(at + 1) &&
               (has_role(thing, ORDINAL | DWELLING | STREET) ||
                is_one_of(thing, {"quebrada", "puente", "río", "muelle", "vado", "arroyo", "cruce", "molino",
                                  "escuela", "iglesia", "capilla", "acequia", "cementerio"}));
    }

    // Whether what stands behind a comma still tells the way.
    bool goes_on(std::size_t at) const
    {
        if (tells_which(at) || has_role(at, ORDINAL | CROSSING) ||
            (is_word(at, "en") && is_article(at + 1)) || is_behind_thing(at) ||
            (is_word(at, "a") && has_role(at + 1, NUMERAL) && is_of(at + 3)) ||
            is_one_of(at, {"allí", "hasta", "portón", "porton", "timbre", "coge", "dobla", "sin", "garaje"}))
            return true;
        constexpr std::size_t NEAR_START = 4;
        const std::size_t end = end_of_part(at);
        const std::size_t last = is_of(at) ? end : std::min(end, at + NEAR_START);
        for (std::size_t place = at; place < last; ++place)
            if (is_place(place) || has_role(place, SIDE | NEAR | BESIDE))
                return true;
        // "de Valderrobres", "Godoy Cruz"
        const std::size_t town = at + (is_of(at) || is_word(at, "en"));
        return token(town).is_capitalised && (town > at || ends_sentence(end) || is_mark(end, ')'));
    }

    std::size_t end_of_way(std::size_t start) const
    {
        return end_with_parts(start, std::max(end_of_part(start), start + 1));
    }

    std::size_t end_with_parts(std::size_t start, std::size_t end) const
    {
        constexpr std::size_t MOST_WORDS = 50;
        while (end - start < MOST_WORDS) {
            const bool is_parted = is_mark(end, ',') || is_mark(end, ';');
            const std::size_t next = end + is_parted;
            if (is_parted ? !goes_on(next) : !is_behind_thing(next))
                break;
            const std::size_t next_end = end_of_part(next);
            if (next_end == next)
                break;
            end = next_end;
        }
        return end;
    }
};

}

std::vector<Span> read_ways(std::string_view text, const std::vector<AddressToken>& tokens)
{
    return WayReader(text, tokens).read();
}

std::size_t end_with_way(std::string_view text, const std::vector<AddressToken>& tokens, std::size_t end)
{
    return WayReader(text, tokens).end_behind(end);
}

std::size_t start_with_way(std::string_view text, const std::vector<AddressToken>& tokens, std::size_t start)
{
    return WayReader(text, tokens).start_before(start);
}

}
