#include "privacy/detector/address_words.h"

#include "core/text.h"
#include "privacy/detector/words.h"

#include <unicode/utf8.h>

#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

using Kind = AddressToken::Kind;

std::uint32_t roles_of(const std::string& word)
{
    static const auto roles = [] {
        constexpr std::pair<AddressRole, std::string_view> LISTS[] = {
            {STREET,
             R"(calle cl cll avenida avda avd av plaza pza plazuela plazoleta carretera ctra ronda travesia
                glorieta rambla pasaje pje psje passatge bulevar boulevard bv blv blvd bvar carrer rua praza passeig pg
                avinguda travessera callejon calleja callejuela costanilla urbanizacion urb barriada barrio bda caserio
                poligono carrera cra kra kr cr transversal transv trv tv diagonal diag dg autopista privada jr jiron circular
                cdla ciudadela colonia col cerrada calzada calz andador retorno circuito prolongacion prol
                fraccionamiento fracc alameda malecon cami lotificacion)"},
            {PERHAPS_STREET,
             R"(placa paseo pso camino cno lugar partida cuesta vereda canada corral paraje pl trav lg villa
                poblacion pobl pob residencial res reparto sector conjunto aldea finca bo edificio edif cortijo
                cortijada parroquia cooperativa condominio via senda zona corredera torre quinta cerro ruta compania)"},
            {UNIT,
             R"(portal piso planta puerta pta escalera esc bloque block blq bl torre apto apartamento apt ap apartado
                depto dpto dto depa departamento interior int casa chalet chale villa manzana mza mz lote lt solar
                local oficina etapa km kilometro supermanzana bungalow nave parcela buzon edificio letra sector zona
                cuadra box habitacion timbre pasillo plan manzano)"},
            {SIDE,
             R"(izquierda izq izda izqda ezkerra ezker eskuina eskuin derecha dcha drcha dcho dreta dereita drta esquerra ezk esk centro ctro
                interior int exterior ext puerta pta)"},
            {ORDINAL,
             R"(primero primera primer segundo segunda tercero tercera tercer cuarto cuarta quinto quinta
                sexto sexta septimo septima octavo octava noveno novena decimo decima ultimo ultima)"},
            {NUMERAL,
             R"(uno una dos tres cuatro cinco seis siete ocho nueve diez once doce trece catorce quince
                dieciseis diecisiete dieciocho diecinueve veinte veintiuno veintidos veintitres veinticuatro
                veinticinco veintiseis veintisiete veintiocho veintinueve treinta cuarenta cincuenta sesenta setenta
                ochenta noventa cien ciento doscientos trescientos)"},
            {LONE_FLOOR,
             "bajo bajos baja baixos atico principal entresuelo entreplanta entlo ent sotano semisotano"},
            {PARTICLE, "de del la las los el els les y e i do da dos das a al"},
            {CROSSING, "entre haciendo esquina esq casi por"},
            {SUFFIX, "bis sur norte este oeste oriente poniente"},
            {DISTANCE, "metros mts mt m varas cuadras cuadra pasos"},
            {BESIDE, "frente contiguo junto detras atras encima debajo pegado lado espaldas vuelta entrada "
                     "casa porton puerta costado arriba enfrente pasando"},
            {DWELLING,
             R"(casa casas casita casona caserio cortijo masia rancho chalet chale piso bajo bajos atico azotea
                buhardilla portal puerta patio privada choza caseta finca edificio bloque altos cabana torre tranquera
                apartamento departamento chacra soportal zaguan ruca rancheria bohio)"},
            {LIVING,
             R"(vive viven vivo vivis vives vivimos vivia vivian viviamos vivio vivieron vivir reside residen residia
                duerme duermen dormia alquila alquilan alquilaba ubica encuentras domicilio direccion senas llegar)"},
            {NEAR,
             R"(encima debajo arriba enfrente frente detras atras junto pegado pegada pasado pasada pasando cruzando
                subiendo bajando llegando entrando lado fondo final costado vuelta par espalda espaldas abajito arribita juntito)"},
            {ELSE,
             R"(ella ellos ellas yo usted me te le les nos pero porque aunque entonces son ay no tiene tenia fue era
                cuando)"},
            {SHORT_TITLE,
             "dr dra sta sto gral s fco ntra sra sr cap prof tte cnel cmdte pdte ing hnos mons fr"}};
        std::unordered_map<std::string, std::uint32_t> roles;
        for (const auto& [role, words] : LISTS)
            for (const std::string_view word : text::split_white_space(words))
                roles[std::string(word)] |= role;
        return roles;
    }();
    const auto entry = roles.find(word);
    return entry == roles.end() ? 0 : entry->second;
}

char mark_of(char32_t character)
{
    switch (character) {
    case U'–':
    case U'—':
    case U'‐':
        return '-';
    case U'“':
    case U'”':
    case U'«':
    case U'»':
        return '"';
    default:
        return character < 0x80 ? static_cast<char>(character) : '?';
    }
}

}

bool AddressWords::is_same(const Span& span, std::string_view word) const
{
    return span.of(text) == word || text::lower(span.of(text)) == word;
}

std::vector<AddressToken> read_address_tokens(std::string_view text)
{
    std::vector<AddressToken> tokens;
    const auto character_at = [&](std::size_t place) -> std::pair<char32_t, std::size_t> {
        if (place >= text.size())
            return {0, place};
        if ((text[place] & 0x80) == 0)
            return {static_cast<unsigned char>(text[place]), place + 1};
        UChar32 character = 0;
        std::size_t end = place;
        U8_NEXT_OR_FFFD(text.data(), end, text.size(), character);
        return {static_cast<char32_t>(character), end};
    };
    const auto is_sign = [](char32_t character) {
        return character == U'º' || character == U'ª' || character == U'°';
    };
    const auto is_letter = [&](char32_t character) {
        return character < 0x80 ? 'a' <= (character | 0x20) && (character | 0x20) <= 'z'
                                : text::is_letter(character) && !is_sign(character);
    };
    for (std::size_t at = 0; at < text.size();) {
        const auto [character, next] = character_at(at);
        AddressToken token{.kind = Kind::MARK, .span = {at, next}};
        if (text::is_digit(text[at])) {
            token.kind = Kind::NUMBER;
            while (token.span.end < text.size() && text::is_digit(text[token.span.end]))
                ++token.span.end;
        } else if (is_letter(character)) {
            token.kind = Kind::WORD;
            token.is_capitalised = text::is_upper_case(character);
            for (std::size_t end = next;;) {
                token.span.end = end;
                auto [inner, after] = character_at(end);
                if ((inner == '\'' || inner == U'’' || inner == '-' || inner == U'·'))
                    std::tie(inner, after) = character_at(after);
                if (!is_letter(inner))
                    break;
                end = after;
            }
            constexpr std::size_t LONGEST = 16;
            if (token.span.size() <= LONGEST)
                token.roles = roles_of(plain_latin(token.span.of(text)));
        } else if (is_sign(character)) {
            token.kind = Kind::ORDINAL_SIGN;
        } else if (character == '\n') {
            token.kind = Kind::LINE_END;
        } else if (text::is_white_space(character)) {
            at = next;
            continue;
        } else {
            token.mark = mark_of(character);
        }
        tokens.push_back(token);
        at = token.span.end;
    }
    return tokens;
}

}
