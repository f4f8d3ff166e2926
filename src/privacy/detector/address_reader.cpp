#include "privacy/detector/address_reader.h"

#include "core/text.h"

namespace vellamor::privacy
{

namespace
{

using Token = AddressToken;
using Kind = Token::Kind;

class Reader : AddressWords
{
public:
    using AddressWords::AddressWords;

    std::vector<Address> read() const
    {
        std::vector<Address> addresses;
        for (std::size_t at = 0; at < tokens.size();) {
            const std::size_t end = read_at(at, addresses);
            at = std::max(at + 1, end);
        }
        return addresses;
    }

private:
    // All that follow tell where a part ends, or where it would begin if it isn't there.

    bool touches(std::size_t at) const { return token(at).span.start == token(at - 1).span.end; }

    bool is_letter(std::size_t at) const
    {
        return token(at).kind == Kind::WORD && token(at).span.size() == 1;
    }

    // "HTA"
    bool is_in_capitals(std::size_t at) const
    {
        const std::string_view word = token(at).span.of(text);
        return word.size() > 1 && text::is_upper_case(text::first_character(
                                      word.substr(word.size() - 1 - ((word.back() & 0x80) != 0))));
    }

    // "nº", "No.", "#", "número"
    std::size_t number_sign(std::size_t at) const
    {
        if (is_mark(at, '#') || is_word(at, "numero") || is_word(at, "número"))
            return at + 1;
        if (is_word(at, "n")) {
            const std::size_t sign = past(at + 1, '.');
            return token(sign).kind == Kind::ORDINAL_SIGN ? past(sign + 1, '.') : at;
        }
        const bool is_short =
            is_word(at, "no") || is_word(at, "nro") || is_word(at, "num") || is_word(at, "núm");
        return is_short && is_mark(at + 1, '.') ? at + 2 : at;
    }

    // "treinta y dos"
    std::size_t numeral(std::size_t at) const
    {
        if (!has_role(at, NUMERAL))
            return at;
        const std::size_t next = is_word(at + 1, "y") ? at + 2 : at + 1;
        return has_role(next, NUMERAL) ? next + 1 : at + 1;
    }

    // "12", "12 bis", "N34-120", "31 Sur-20", but no part of "12,5", "12:30" or "12/3".
    std::size_t digits(std::size_t at) const
    {
        if (token(at).kind == Kind::WORD && token(at).span.size() <= 2 && token(at).is_capitalised &&
            token(at + 1).kind == Kind::NUMBER && touches(at + 1))
            ++at;
        constexpr std::size_t LONGEST = 5;
        if (token(at).kind != Kind::NUMBER || token(at).span.size() > LONGEST)
            return at;
        std::size_t end = at + 1;
        const bool goes_on =
            (is_mark(end, ',') || is_mark(end, '.') || is_mark(end, ':') || is_mark(end, '/')) &&
            touches(end) && token(end + 1).kind == Kind::NUMBER && touches(end + 1);
        // "600 118 273"
        const bool is_grouped = token(end).kind == Kind::NUMBER && token(end).span.size() > 1 &&
                                floor(end, false) == end && town(end) == end;
        if (goes_on || is_grouped || is_mark(end, '%') ||
            (token(end).kind == Kind::ORDINAL_SIGN && touches(end)))
            return at;
        // "12 B, 3º C"
        const auto is_last = [&](std::size_t letter) {
            return token(letter).is_capitalised &&
                   (token(letter + 1).kind == Kind::MARK || token(letter + 1).kind == Kind::LINE_END);
        };
        while (has_role(end, SUFFIX) ||
               (is_letter(end) && (touches(end) || is_last(end) || has_role(end + 1, SUFFIX))))
            ++end;
        // "9955-0143" is a telephone.
        if (is_mark(end, '-') && token(end + 1).kind == Kind::NUMBER &&
            token(end + 1).span.size() + token(at).span.size() < 8 && token(end + 1).span.size() <= 4)
            end += 2;
        // "1-0774-0218"
        return is_mark(end, '-') && touches(end) && token(end + 1).kind == Kind::NUMBER ? at : end;
    }

    // Of a house: ", 12", "nº 12", "s/n", "en el número doce"
    std::size_t house(std::size_t at) const
    {
        std::size_t start = past(at, ',');
        if (is_word(start, "s") && is_mark(start + 1, '/') && is_word(start + 2, "n"))
            return start + 3;
        if (is_word(start, "en") && is_word(start + 1, "el")) {
            const std::size_t end = std::max(digits(start + 2), numeral(start + 2));
            if (end > start + 2)
                return end;
            start += 2;
        }
        const std::size_t number = number_sign(start);
        if (number > start && numeral(number) > number)
            return numeral(number);
        // "veintidós primero"
        const std::size_t told = numeral(start);
        if (told > start && has_role(told, ORDINAL | LONE_FLOOR))
            return told;
        const std::size_t end = digits(number);
        return end > number ? end : at;
    }

    // "izquierda", "B", "2ª"
    std::size_t side(std::size_t at) const
    {
        std::size_t start = past(at, '"');
        if (has_role(start, SIDE) || is_letter(start)) {
            // "y a", "2 e"
            if (is_letter(start) && !token(start).is_capitalised && !touches(start))
                return at;
            const std::size_t end = past(start + 1, '"');
            const std::size_t next = past(end, '.');
            const bool is_short =
                has_role(start, SIDE) && !token(next).is_capitalised && token(next).kind != Kind::LINE_END;
            return has_role(next, SIDE) && !token(next).is_capitalised ? next + 1 : is_short ? next : end;
        }
        if (token(start).kind == Kind::NUMBER && token(start).span.size() <= 2 &&
            (token(start + 1).kind == Kind::ORDINAL_SIGN || is_word(start + 1, "a")) && touches(start + 1))
            return start + 2;
        return at;
    }

    // "3.º B", "2n 1a", "tercero izquierda", "segundo piso"; behind an address also "7b" and "bajo".
    std::size_t floor(std::size_t at, bool is_behind, bool is_behind_street = false) const
    {
        if (has_role(at, ORDINAL)) {
            if (has_role(at + 1, UNIT))
                return side(at + 2);
            // "segundo b", but not "segundo y …"
            if (is_letter(at + 1) && !has_role(at + 1, PARTICLE) && !is_word(at + 1, "o"))
                return at + 2;
            return side(at + 1) > at + 1 ? side(at + 1) : at + is_behind;
        }
        if (is_behind && has_role(at, LONE_FLOOR))
            return side(past(at + 1, '.'));
        if (token(at).kind != Kind::NUMBER || token(at).span.size() > 2)
            return at;
        const std::size_t sign = past(at + 1, '.');
        if (token(sign).kind == Kind::ORDINAL_SIGN && touches(sign)) {
            const std::size_t door = past(past(sign + 1, '.'), ',');
            if (side(door) > door)
                return side(door);
            return is_behind || has_role(sign + 1, UNIT) ? sign + 1 + has_role(sign + 1, UNIT) : at;
        }
        // "2n 1a"
        const bool is_catalan = token(at + 1).kind == Kind::WORD && token(at + 1).span.size() <= 2 &&
                                touches(at + 1) && side(at + 2) > at + 2;
        if (is_catalan)
            return side(at + 2);
        if (!is_behind)
            return at;
        const std::size_t door = is_mark(sign, '-') && token(sign + 1).kind == Kind::NUMBER ? sign + 1 : sign;
        if (door > sign)
            return is_behind_street && token(door).span.size() <= 2 ? door + 1 : at;
        return side(sign) > sign ? side(sign) : at;
    }

    // "portal 14", "apto 4-B", "casa veintisiete"
    std::size_t unit(std::size_t at) const
    {
        const std::size_t sign = number_sign(at);
        if (sign > at)
            return std::max(digits(sign), numeral(sign)) > sign ? std::max(digits(sign), numeral(sign)) : at;
        if (!has_role(at, UNIT))
            return at;
        std::size_t start = past(at + 1, '.');
        if (is_word(start, "de") && is_word(start + 1, "correos"))
            start += 2;
        const std::size_t value = number_sign(start);
        if (has_role(value, LONE_FLOOR) || (is_letter(value) && token(value).is_capitalised))
            return value + 1;
        const std::size_t end = std::max({digits(value), numeral(value), side(value)});
        return end > value ? end : at;
    }

    // "Virgen de la Cabeza", "Dr. Fleming", "9 de Octubre"
    std::size_t name(std::size_t at) const
    {
        constexpr int MOST_WORDS = 6;
        std::size_t end = at;
        if (token(at).kind == Kind::NUMBER && is_word(at + 1, "de") && token(at + 2).is_capitalised)
            end = at + 3;
        for (int words = 0; words < MOST_WORDS; ++words) {
            std::size_t next = end;
            while (has_role(next, PARTICLE) && !token(next).is_capitalised && next - end < 3)
                ++next;
            if (token(next).kind != Kind::WORD || !token(next).is_capitalised ||
                (end > at && has_role(next, STREET)))
                break;
            end = next + 1;
            if (has_role(next, SHORT_TITLE) && is_mark(end, '.') &&
                (token(end + 1).is_capitalised || has_role(end + 1, PARTICLE)))
                ++end;
        }
        return end;
    }

    // Before a number, in texts without capital letters: "de los curtidores"
    std::size_t small_name(std::size_t at) const
    {
        constexpr std::size_t MOST_WORDS = 5;
        std::size_t end = at;
        const auto has_number = [&](std::size_t next) {
            const std::size_t behind = past(next, ',');
            return house(next) > next || unit(behind) > behind || floor(next, false) > next;
        };
        while (token(end).kind == Kind::WORD && end - at < MOST_WORDS && !has_number(end))
            ++end;
        return end > at && has_number(end) ? end : at;
    }

    struct Told {
        int streets = 0;
        int small_streets = 0;
        int names = 0;
        int numbers = 0;
    };

    std::size_t street(std::size_t at, Told& told) const
    {
        // "la 59 x 72 y 74"
        if (token(at).kind == Kind::NUMBER && (is_word(at + 1, "x") || is_word(at + 1, "por")) &&
            token(at + 2).kind == Kind::NUMBER && is_word(at + 3, "y") &&
            token(at + 4).kind == Kind::NUMBER) {
            ++told.streets;
            return at + 5;
        }
        // "3 calle", "5a calle oriente"
        if (token(at).kind == Kind::NUMBER && token(at).span.size() <= 2) {
            std::size_t kind = at + 1;
            if (token(kind).kind == Kind::ORDINAL_SIGN || (token(kind).span.size() <= 2 && touches(kind)))
                ++kind;
            if (is_word(kind, "calle") || is_word(kind, "avenida") || is_word(kind, "av")) {
                const std::size_t end = kind + 1 + has_role(kind + 1, SUFFIX);
                ++told.streets;
                return with_house(end, told);
            }
        }
        // It needs no name: "Gran Vía 41"
        if (is_word(at, "gran") && (is_word(at + 1, "vía") || is_word(at + 1, "via"))) {
            const std::size_t named = name(at + 2);
            told.streets += house(named) > named;
            return house(named) > named ? with_house(named, told) : at;
        }
        const bool is_letter_kind = (is_word(at, "c") || is_word(at, "p") || is_word(at, "b")) &&
                                    (token(past(at + 1, '.')).kind == Kind::ORDINAL_SIGN ||
                                     (is_word(at, "c") && (is_mark(at + 1, '/') || is_mark(at + 1, '.'))));
        const bool is_part = at > 0 && touches(at) && token(at - 1).kind == Kind::NUMBER;
        // "placa SJB 15022" is a car's, "plaça Major" is a square.
        if (is_word(at, "placa"))
            return at;
        if ((!has_role(at, STREET | PERHAPS_STREET) && !is_letter_kind) || is_part)
            return at;
        // "cuesta." ends a sentence.
        constexpr std::size_t LONGEST_SHORT = 4;
        std::size_t start =
            token(at).span.size() <= LONGEST_SHORT || is_word(at, "fracc") ? past(at + 1, '.') : at + 1;
        if (is_letter_kind) {
            start += token(start).kind == Kind::ORDINAL_SIGN;
            start = past(start, '/');
        }
        const std::size_t named = name(start);
        if (named > start) {
            ++told.streets;
            return with_house(named, told);
        }
        if (!has_role(at, STREET) && !is_letter_kind)
            return at;
        // "Cra 43A # 31 Sur-20", "la carrera séptima con calle 45"
        const std::size_t numbered = has_role(start, ORDINAL) ? start + 1 : digits(start);
        if (numbered > start) {
            const std::size_t end = with_house(numbered, told);
            // "Calle 12 B", "carrera 7-18"
            const bool is_whole = end > numbered || numbered > start + 1;
            told.streets += is_whole;
            told.small_streets += !is_whole;
            told.numbers += is_whole && end == numbered;
            return end;
        }
        const std::size_t small = small_name(start);
        if (small == start)
            return at;
        // Nothing else is called "c/".
        ++(is_mark(start - 1, '/') ? told.streets : told.small_streets);
        return with_house(small, told);
    }

    std::size_t with_house(std::size_t at, Told& told) const
    {
        const std::size_t end = house(at);
        told.numbers += end > at;
        return end;
    }

    // "Estafeta 60", but not "Apolo 13 llegó" or "Lancet 2019"
    std::size_t bare_house(std::size_t at, Told& told) const
    {
        // "Los Aromos 0455", but not "A LAS 2"
        const std::size_t first = has_role(at, PARTICLE) && token(at + 1).is_capitalised ? at + 1 : at;
        if (token(at).kind != Kind::WORD || has_role(first, STREET | PARTICLE) || is_in_capitals(first))
            return at;
        // "caupolicán 1290 depto 51", "iturribide en el cincuenta y tres cuarto izquierda"
        if (!token(at).is_capitalised && is_word(at + 1, "en") && is_word(at + 2, "el")) {
            const std::size_t number = std::max(numeral(at + 3), digits(at + 3));
            if (token(at).roles != 0 || number == at + 3 || floor(number, false) == number)
                return at;
            ++told.small_streets;
            ++told.numbers;
            return number;
        }
        if (!token(at).is_capitalised) {
            const std::size_t end = digits(at + 1);
            if (token(at).roles != 0 || end == at + 1 || touches(at + 1) || !has_role(end, UNIT) ||
                unit(end) == end)
                return at;
            ++told.small_streets;
            ++told.numbers;
            return end;
        }
        const std::size_t named = name(at);
        const std::size_t number = past(named, ',');
        // "Preguntar por Ana"
        const bool is_asked_for = is_word(named, "por") && token(named + 1).kind != Kind::NUMBER;
        const std::size_t end = is_asked_for                ? named
                                : has_role(named, CROSSING) ? beside(named)
                                                            : house(named);
        // "SatO2", "R4"
        const bool is_part =
            touches(number) || (token(number).kind == Kind::WORD && number_sign(number) == number &&
                                !has_role(number, CROSSING));
        if (end == named || is_part)
            return at;
        // "Josefa, 82"
        const bool is_age = is_mark(named, ',') && end == number + 1 && token(number).span.size() < 3 &&
                            floor(link(end), true) == link(end) && unit(link(end)) == link(end);
        // "Ebell, 2013", "Viena, 1847"
        const std::string_view figures = token(number).span.of(text);
        const bool is_year = end == number + 1 && figures.size() == 4 && "1500" < figures &&
                             figures < "2100" && floor(link(end), true) == link(end) &&
                             unit(link(end)) == link(end);
        // "6093 KZM"
        const bool is_plate = figures.size() == 4 && token(end).span.size() == 3 && is_in_capitals(end);
        const bool counts =
            token(end).kind == Kind::WORD && !token(end).is_capitalised &&
            (token(end).roles & (UNIT | LONE_FLOOR | CROSSING | ORDINAL | BESIDE | PARTICLE)) == 0 &&
            token(end).span.size() > 1;
        if (counts || is_age || is_year || is_plate)
            return at;
        ++told.names;
        ++told.numbers;
        return end;
    }

    // "casi Scosería", "entre 18 y 20", "frente a la escuela", "75 metros al este de la farmacia"
    std::size_t beside(std::size_t at) const
    {
        const auto crossing = [&](std::size_t start) {
            Told told;
            const std::size_t end = std::max({street(start, told), name(start), digits(start)});
            return end;
        };
        // "carrera 39 con 48"
        if (is_word(at, "con") && at > 0 && token(at - 1).kind == Kind::NUMBER && digits(at + 1) > at + 1)
            return digits(at + 1);
        const bool has_stroke = (is_word(at, "c") || is_word(at, "e")) && is_mark(at + 1, '/');
        const bool is_short = has_stroke || (is_word(at, "x") && !touches(at + 1));
        // "Bolívar 12-34 y Sucre."
        const bool is_corner = is_word(at, "y") && at > 2 && is_mark(at - 2, '-') && name(at + 1) > at + 1;
        if (has_role(at, CROSSING) || is_short || is_corner) {
            std::size_t start = has_stroke ? at + 2 : past(at + 1, '.');
            // "haciendo esquina con"
            start += is_word(start, "esquina");
            start += is_word(start, "con") || is_word(start, "de");
            start += is_word(start, "el") || is_word(start, "la");
            const std::size_t end = crossing(start);
            if (end == start)
                return at;
            return is_word(end, "y") && crossing(end + 1) > end + 1 ? crossing(end + 1) : end;
        }
        std::size_t start = at;
        while (has_role(start, PARTICLE) && start - at < 2)
            ++start;
        const bool is_distance =
            (token(start).kind == Kind::NUMBER || has_role(start, NUMERAL) || is_word(start, "media")) &&
            has_role(start + 1, DISTANCE);
        if (!is_distance && !has_role(start, BESIDE))
            return at;
        constexpr std::size_t MOST_WORDS = 8;
        std::size_t end = start + 1 + is_distance;
        while (token(end).kind == Kind::WORD && end - start < MOST_WORDS)
            ++end;
        return end;
    }

    // "28012 Madrid", "(B1878) Quilmes", or a town at the very end
    std::size_t town(std::size_t at) const
    {
        std::size_t start = at;
        while (is_mark(start, ',') || is_mark(start, '-') || is_mark(start, '(') || is_mark(start, '.') ||
               token(start).kind == Kind::LINE_END) {
            if (++start - at > 2)
                return at;
        }
        const std::size_t code = start + (is_letter(start) && touches(start + 1));
        if (token(code).kind == Kind::NUMBER && (token(code).span.size() == 5 || code > start)) {
            std::size_t end = code + 1;
            end = past(end, ')');
            const std::size_t place = past(past(past(end, '-'), ','), '(');
            return std::max(end, name(place) > place ? name(place) : end);
        }
        if (!is_mark(at, ',') && !is_word(at, "en"))
            return at;
        const std::size_t end = name(at + 1);
        const bool is_last = token(end).kind == Kind::LINE_END || is_mark(end, '.') || is_mark(end, ')') ||
                             is_mark(end, ';') || is_mark(end, ',');
        return end > at + 1 && is_last ? end : at;
    }

    // What may stand between two parts: ", en el", " de la"
    std::size_t link(std::size_t at) const
    {
        std::size_t end = past(past(past(at, ','), '-'), '(');
        const std::size_t start = end;
        while (end - start < 3 && (has_role(end, PARTICLE) || is_word(end, "en") || is_word(end, "con")) &&
               !token(end).is_capitalised)
            ++end;
        return end;
    }

    std::size_t read_at(std::size_t at, std::vector<Address>& addresses) const
    {
        Told told;
        std::size_t end = at;
        constexpr int MOST_PARTS = 10;
        for (int part = 0; part < MOST_PARTS; ++part) {
            const std::size_t start = part == 0 || beside(end) > end ? end : link(end);
            std::size_t next = street(start, told);
            if (next == start) {
                next = std::max({unit(start), floor(start, part > 0, told.streets > 0),
                                 part > 0 ? beside(start) : start});
                told.numbers += next > start;
            }
            if (next == start && (part == 0 || told.streets + told.small_streets + told.names == 0))
                next = bare_house(start, told);
            // "el 4 de la plaza del Mercado"
            if (next == start && part == 0 && token(start).kind == Kind::NUMBER && is_word(start + 1, "de") &&
                digits(start) > start) {
                Told behind;
                if (street(link(start + 1), behind) > link(start + 1)) {
                    next = start + 1;
                    ++told.numbers;
                }
            }
            if (next == start)
                break;
            end = next;
        }
        // "Apartado de correos 214, 23440 Baeza"
        const bool has_code = token(past(end, ',')).kind == Kind::NUMBER && town(end) > end;
        const bool is_sure = (told.streets > 0 && told.numbers > 0) ||
                             (told.names + told.small_streets > 0 && told.numbers > 1) ||
                             (told.numbers > 1 && (is_word(at, "mz") || is_word(at, "manzana")));
        const bool is_likely = (told.small_streets > 0 && told.numbers > 0) || told.names > 0 ||
                               told.streets + told.small_streets > 1 || (told.numbers > 0 && has_code) ||
                               (told.numbers > 1 && has_role(at, UNIT));
        if (!is_sure && !is_likely)
            return at;
        for (std::size_t next = town(end); next > end; next = town(end))
            end = next;
        addresses.push_back({{tokens[at].span.start, tokens[end - 1].span.end}, is_sure});
        return end;
    }
};

}

std::vector<Address> read_addresses(std::string_view text, const std::vector<AddressToken>& tokens)
{
    return Reader(text, tokens).read();
}

}
