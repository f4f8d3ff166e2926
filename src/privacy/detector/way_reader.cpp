#include "core/text.h"
#include "privacy/detector/address_reader.h"

#include <optional>

namespace vellamor::privacy
{

namespace
{

using Kind = AddressToken::Kind;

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

private:
    using Start = std::optional<std::size_t>;

    static constexpr std::size_t MOST_BETWEEN = 8;

    // Where a way begins that this word announces, or begins itself.
    Start start_behind(std::size_t at) const
    {
        if (is_distance(at))
            return at;
        // "No se pierda: subiendo desde la capilla, pasada la tranquera"
        if (is_mark(at, ':') && is_beside_thing(at + 1) && has_second_part(at + 1))
            return at + 1;
        if (token(at).kind != Kind::WORD)
            return std::nullopt;
        // "vive sola en el pueblo, encima de la panadería"
        if (has_role(at, LIVING))
            return start_from(at + 1);
        // "Para llegar: pasado el puente", "la dirección de mi padre, por si hace falta: la segunda casa…"
        constexpr std::size_t MOST_TO_COLON = 12;
        if (is_one_of(at, {"llegar", "encontrar", "dirección", "domicilio", "señas"}))
            for (std::size_t colon = at + 1;
                 colon < at + MOST_TO_COLON && token(colon).kind != Kind::LINE_END; ++colon)
                if (is_mark(colon, ':'))
                    return start_from(colon + 1);
        if (begins_by_itself(at))
            return at;
        // "a su casa, la que está pasando la cancha"
        if (is_word(at, "casa") && is_mark(at + 1, ',') && is_article(at + 2) && is_word(at + 3, "que"))
            return at + 2;

        // "Su casa está", "es en"
        const bool is_called = is_one_of(at, {"es", "ye", "está", "queda"});
        const std::size_t start = at + 1 + (is_called && is_word(at + 1, "en"));
        const bool is_there = start > at + 1 || (is_called && at > 0 && is_word(at - 1, "casa"));
        if (is_there && (begins_way(start) || (is_article(start) && is_word(start + 1, "que"))))
            return start;
        // "es la última bajando a la playa"
        if (is_called && is_article(start) && is_beside_thing(start + 2) &&
            !is_one_of(start + 1, {"que", "parte"}))
            return start;
        // "el de la última casa", "va por la pista de las colmenas"
        const bool leads_there =
            is_counted_dwelling(start)
                ? is_called || is_one_of(at, {"de", "desde", "hasta", "en", "a", "por"})
            : is_called || is_one_of(at, {"desde", "hasta"})
                ? is_house(start)
                : (is_one_of(at, {"en", "a"}) ||
                   (is_word(at, "por") && at > 0 && is_one_of(at - 1, {"va", "sube", "subes", "entra"}))) &&
                      (is_road(start) || (is_dwelling(start) && is_beside_thing(start + 3)));
        return leads_there ? Start(start) : std::nullopt;
    }

    // What tells a home without a word before it.
    bool begins_by_itself(std::size_t at) const
    {
        // "la casa de las contraventanas verdes, la que está pegada al lavadero", "Los Fundadores s/n, la
        // última casa…"
        if (is_told_in_parts(at) || (at > 0 && is_mark(at - 1, ',') && is_counted_dwelling(at)))
            return true;
        // "aldea El Carrizal, última casa antes del vado", "camino a Labranza, kilómetro 9"
        if (has_role(at, STREET | PERHAPS_STREET | DWELLING)) {
            const std::size_t place = at + 1 + has_role(at + 1, PARTICLE);
            if (is_parted_place(place + has_role(place, PARTICLE)))
                return true;
        }
        // "Reyes, maestra, encima de la mercería de la plaza"
        return is_one_of(at, {"encima", "arriba"}) && is_word(at + 1, "de") && is_article(at + 2) &&
               token(at + 3).span.of(text).ends_with("ería");
    }

    bool begins_way(std::size_t at) const { return is_beside_thing(at) || is_dwelling(at) || is_road(at); }

    // The first place in the sentence from there on where one begins.
    Start start_from(std::size_t at) const
    {
        for (std::size_t start = at; start < at + MOST_BETWEEN && goes_on(start); ++start)
            if (begins_way(start) || is_distance(start) || is_parted_place(start))
                return start;
        return std::nullopt;
    }

    // Within the sentence
    bool goes_on(std::size_t at) const
    {
        return token(at).kind != Kind::LINE_END && (token(at).kind != Kind::MARK || is_mark(at, ',')) &&
               !is_one_of(at, {"y", "pero", "que"});
    }

    bool is_article(std::size_t at) const
    {
        return is_one_of(at, {"la", "el", "los", "las", "un", "una", "lo"});
    }

    bool is_of(std::size_t at) const { return is_word(at, "de") || is_word(at, "del"); }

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

    // "doscientos metros norte y cincuenta este del higuerón", "de la iglesia doscientos al norte"
    bool is_distance(std::size_t at) const
    {
        if (!has_role(at, NUMERAL) && token(at).kind != Kind::NUMBER)
            return false;
        if (!has_role(at + 1, DISTANCE))
            return token(at).span.size() > 1 && is_word(at + 1, "al") && has_role(at + 2, SUFFIX);
        const std::size_t direction = at + 2 + is_word(at + 2, "al");
        return has_role(direction, SUFFIX) && (is_of(direction + 1) || is_word(direction + 1, "y"));
    }

    // "Villa Adela, plan 117", "Los Chatos, a la par del molino"
    bool is_parted_place(std::size_t at) const
    {
        constexpr std::size_t MOST_WORDS = 5;
        std::size_t end = at;
        while (end < at + MOST_WORDS &&
               (token(end).is_capitalised ||
                (end > at && (has_role(end, PARTICLE) || token(end).kind == Kind::NUMBER))))
            ++end;
        if (end > at && is_beside_thing(end))
            return token(at).is_capitalised;
        return end > at && token(at).is_capitalised && is_mark(end, ',') &&
               (has_role(end + 1, UNIT | DWELLING | NEAR | ORDINAL | STREET) || is_beside_thing(end + 1) ||
                is_corner(end + 1) || is_word(end + 1, "en")) &&
               begins_part(end + 1);
    }

    // "la última casa", "la segunda puerta después de…"
    bool is_counted_dwelling(std::size_t at) const
    {
        const std::size_t dwelling = at + 2;
        return is_article(at) && has_role(at + 1, ORDINAL) && has_role(dwelling, DWELLING) &&
               !is_word(dwelling, "piso") &&
               (is_of(dwelling + 1) || is_one_of(dwelling + 1, {"antes", "después", "a"}) ||
                has_role(dwelling + 1, NEAR));
    }

    // "la casa de arriba del cementerio", but not "la casa de su madre"
    bool is_dwelling(std::size_t at) const
    {
        if (is_counted_dwelling(at))
            return true;
        const std::size_t dwelling = at + 1 + is_word(at + 1, "antigua");
        if (!is_article(at) || !has_role(dwelling, DWELLING))
            return false;
        // "la casa verde de…"
        const bool has_adjective = token(dwelling + 1).span.size() > 2 &&
                                   token(dwelling + 1).kind == Kind::WORD && !is_of(dwelling + 1) &&
                                   (token(dwelling + 1).roles & (PARTICLE | NEAR | ELSE)) == 0 &&
                                   !is_one_of(dwelling + 1, {"que", "donde"});
        const std::size_t next = dwelling + 1 + has_adjective;
        if (is_beside_thing(next))
            return true;
        if (is_one_of(at, {"un", "una"}))
            return false;
        const bool is_anybodys =
            is_one_of(next + 1, {"su", "sus", "mi", "mis", "tu", "alquiler", "acogida", "campo", "siempre",
                                 "los", "lado", "arriba", "abajo", "enfrente"}) &&
            !is_word(dwelling, "bajos") && !(has_role(next + 1, NEAR) && is_of(next + 2));
        return (is_of(next) && !is_anybodys) || is_one_of(next, {"que", "donde"});
    }

    // "subiendo desde la capilla, pasada la tranquera"
    bool has_second_part(std::size_t at) const
    {
        constexpr std::size_t MOST_WORDS = 10;
        std::size_t end = at;
        while (token(end).kind == Kind::WORD && end < at + MOST_WORDS)
            ++end;
        return is_mark(end, ',') && begins_part(end + 1);
    }

    bool is_told_in_parts(std::size_t at) const
    {
        constexpr std::size_t MOST_WORDS = 8;
        const std::size_t dwelling = at + 1 + is_word(at + 1, "antigua");
        if (!is_article(at) || !has_role(dwelling, DWELLING))
            return false;
        std::size_t end = dwelling + 1;
        while (token(end).kind == Kind::WORD && end < at + MOST_WORDS)
            ++end;
        const std::size_t part = end + 1;
        return is_mark(end, ',') && (is_beside_thing(part) || is_word(part, "donde") ||
                                     (is_article(part) && (is_of(part + 1) || is_word(part + 1, "que"))));
    }

    bool is_house(std::size_t at) const
    {
        const std::size_t house = at + 1 + is_word(at + 1, "antigua");
        return is_dwelling(at) && is_one_of(house, {"casa", "casita", "caserío", "cortijo", "finca"});
    }

    // "la calle que baja del portillo", "el camino de los barros donde está el estanque", "la esquina de la
    // cuarenta con la ochenta"
    bool is_road(std::size_t at) const
    {
        const std::size_t road = at + 1 + has_role(at + 1, ORDINAL);
        const bool is_way =
            has_role(road, STREET) || is_one_of(road, {"pista", "subida", "bajada", "curva", "esquina",
                                                       "barriada", "camino", "vereda", "cuesta"});
        if (!is_one_of(at, {"la", "el"}) || !is_way || is_word(road, "plaza"))
            return false;
        constexpr std::size_t NEXT = 14;
        for (std::size_t next = road + 1; next < road + NEXT && token(next).kind != Kind::LINE_END; ++next) {
            if (is_mark(next, ','))
                return begins_part(next + 1);
            if (token(next).kind == Kind::MARK || has_role(next, ELSE))
                return false;
            if (is_beside_thing(next) || is_word(next, "donde") ||
                (is_article(next) && has_role(next + 1, DWELLING)) ||
                (is_word(next, "que") && next == road + 1) ||
                (is_word(next, "con") && is_word(road, "esquina")))
                return true;
        }
        return false;
    }

    // "Olmedo y Carabobo"
    bool is_corner(std::size_t at) const
    {
        return token(at).is_capitalised && is_word(at + 1, "y") && token(at + 2).is_capitalised &&
               is_mark(at + 3, ',');
    }

    // Whether what stands behind a comma still tells the way.
    bool begins_part(std::size_t at) const
    {
        at += is_word(at, "y");
        if (is_article(at))
            return is_of(at + 1) || is_word(at + 1, "que") || has_role(at + 1, DWELLING) ||
                   (has_role(at + 1, ORDINAL) &&
                    (has_role(at + 2, DWELLING | UNIT | SIDE) || ends_part(at + 2)));
        return (has_role(at, DWELLING | ORDINAL | UNIT | NEAR) && token(at).kind == Kind::WORD) ||
               is_beside_thing(at) || is_corner(at) ||
               (has_role(at, STREET) &&
                (token(at + 1).kind == Kind::NUMBER || token(at + 1).is_capitalised)) ||
               (is_word(at, "en") && (is_article(at + 1) || token(at + 1).is_capitalised)) ||
               (is_word(at, "a") && is_one_of(at + 1, {"la", "mano"})) ||
               (is_word(at, "sin") && is_one_of(at + 1, {"ascensor", "timbre"})) ||
               is_one_of(at, {"donde", "allí", "hasta", "portón", "porton", "timbre", "coge", "dobla",
                              "esquina", "escalera", "casi", "camino"});
    }

    bool ends_part(std::size_t at) const
    {
        return token(at).kind == Kind::MARK || token(at).kind == Kind::LINE_END;
    }

    // Speech has no commas: there somebody is spoken of again.
    bool begins_other(std::size_t at) const
    {
        const bool is_told = is_one_of(at - 1, {"que", "donde"});
        if (is_word(at, "él") || (has_role(at, ELSE) && !is_told))
            return true;
        if (is_word(at, "y"))
            return !has_role(at - 1, NUMERAL) && !has_role(at + 1, NUMERAL) && !begins_part(at + 1) &&
                   !is_one_of(at + 1, {"es", "ye"});
        if (is_word(at, "que"))
            return is_one_of(at + 1, {"le", "me", "nos"}) ||
                   (is_article(at + 1) && !has_role(at + 2, DWELLING));
        return is_word(at, "con") && is_one_of(at + 1, {"su", "sus", "mi", "don", "doña"});
    }

    std::size_t end_of_way(std::size_t start) const
    {
        constexpr std::size_t MOST_WORDS_OF_PART = 18;
        constexpr std::size_t MOST_WORDS = 50;
        std::size_t end = start + 1;
        for (std::size_t part = start; end - start < MOST_WORDS;) {
            while ((token(end).kind == Kind::WORD || token(end).kind == Kind::NUMBER) &&
                   end - part < MOST_WORDS_OF_PART && !begins_other(end))
                ++end;
            if ((!is_mark(end, ',') && !is_mark(end, ';')) || !begins_part(end + 1))
                break;
            part = end + 1;
            end = part + 1;
        }
        return end;
    }
};

}

std::vector<Span> read_ways(std::string_view text, const std::vector<AddressToken>& tokens)
{
    return WayReader(text, tokens).read();
}

}
