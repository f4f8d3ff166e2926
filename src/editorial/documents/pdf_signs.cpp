/*
 * Finds the pieces of a PDF whose letters say something else than the page shows, and corrects
 * them in its text or marks them with a doubt. signs_in_layout turns each page of the XML into
 * pieces, weighs each one against its font, its neighbours and the lines drawn on the page, and
 * records those whose meaning differs, together with the text on both sides. with_signs looks
 * these up again in a text that was read separately, where blanks and order may differ. The list
 * of signs is all that the two share, and its order guides the search.
 */
#include "editorial/documents/pdf_signs.h"

#include "core/text.h"
#include "editorial/documents/import_text.h"
#include "editorial/documents/symbol_font.h"

#include <pugixml.hpp>

#include <algorithm>
#include <map>

namespace vellamor::editorial
{

namespace
{

// Of one font and one size.
struct Piece {
    std::string text;
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
    FontKind font{};

    int bottom() const { return top + height; }
};

// An element has no value of its own in pugixml, so the letters come from the text nodes below it,
// at any depth. Words in bold or italics are thus joined in reading order.
std::string all_text(pugi::xml_node node)
{
    std::string text = node.value();
    for (const pugi::xml_node part : node.children())
        text += all_text(part);
    return text;
}

// Without a plus sign find gives npos, and npos + 1 wraps round to 0, so the whole name is kept.
FontKind font_in_pdf(std::string_view family)
{
    // "BAAAAA+Symbol" holds some of its letters only.
    const std::string_view name = family.substr(family.find('+') + 1);
    return name == "OpenSymbol" ? FontKind::SYMBOLS : kind_of_font(name);
}

// The fonts belong to the caller, since a page may use one that an earlier page declared. A
// fontspec has to come before the text that names it: an id not met so far gets the
// value-initialised kind.
std::vector<Piece> pieces_of(pugi::xml_node page, std::map<std::string, FontKind>& fonts)
{
    std::vector<Piece> pieces;
    for (const pugi::xml_node node : page.children()) {
        const std::string_view name = node.name();
        if (name == "fontspec")
            fonts[node.attribute("id").value()] = font_in_pdf(node.attribute("family").value());
        else if (name == "text")
            pieces.push_back({.text = all_text(node),
                              .left = node.attribute("left").as_int(),
                              .top = node.attribute("top").as_int(),
                              .width = node.attribute("width").as_int(),
                              .height = node.attribute("height").as_int(),
                              .font = fonts[node.attribute("font").value()]});
    }
    return pieces;
}

std::string in_letters(std::string_view shown, FontKind font)
{
    std::u32string meant;
    for (const char32_t character : text::to_characters(shown)) {
        // U+F06D becomes 0x6D, a plain "m", and is then looked up as the font shows it. Blanks and
        // whatever still lies above 0xFF stay as they were read.
        const char32_t code = is_private_symbol(character) ? character - 0xF000 : character;
        meant += code > 0xFF || text::is_white_space(code) ? character : shown_symbol(code, font);
    }
    return text::from_characters(meant);
}

// Smaller than what it stands behind, and ending above its foot.
bool is_raised(const Piece& piece, const Piece& before)
{
    // A base with top 100 and height 20 ends at 120. A piece with top 98 and height 12 ends at
    // 110, and passes: 120 < 180, 110 < 120 and 110 > 100. Whole numbers avoid rounding at the
    // limit of nine tenths.
    return piece.height * 10 < before.height * 9 && piece.bottom() < before.bottom() &&
           piece.bottom() > before.top;
}

// The upper part of a fraction, which the text puts beside its line: the two stand above one another, and the
// line goes on between them.
bool is_fraction(const Piece& line, const Piece& upper, const Piece& lower)
{
    return std::abs(upper.left - lower.left) < upper.height && upper.top < line.top &&
           upper.bottom() < line.bottom() && lower.top > line.top && lower.top < line.bottom();
}

// The line of a fraction: what stands before it ends where it begins, at half its height.
bool is_bar(const PdfLine& line, const std::vector<Piece>& pieces)
{
    return std::ranges::any_of(pieces, [&](const Piece& before) {
        // With a top of 100 and a height of 20, the line has to lie between 107 and 114, and to
        // begin less than 10 from the end of the piece.
        return std::abs(before.left + before.width - line.left) < before.height / 2.0 &&
               line.height > before.top + 0.35 * before.height &&
               line.height < before.top + 0.7 * before.height;
    });
}

// Finds what is written above the bar: it overlaps the bar sideways, and its foot is less than
// three tenths of its height away. Letters crossed at half their height fail, as their foot is too
// far off.
bool stands_on(const Piece& piece, const PdfLine& bar)
{
    return piece.left + piece.width > bar.left && piece.left < bar.right && piece.top < bar.height &&
           std::abs(piece.bottom() - bar.height) < 0.3 * piece.height;
}

// With a doubt where a line goes through the letters. One that underlines them lies lower.
std::string with_struck(std::string meant, const Piece& piece, const std::vector<PdfLine>& lines)
{
    // A shorter overlap counts as a mere touch. The limit also keeps the width above zero for the
    // division below.
    constexpr double SHORTEST = 4;
    for (const PdfLine& line : lines) {
        const double left = std::max<double>(line.left, piece.left);
        const double right = std::min<double>(line.right, piece.left + piece.width);
        if (right - left < SHORTEST || line.height < piece.top + 0.35 * piece.height ||
            line.height > piece.top + 0.7 * piece.height)
            continue;
        std::u32string letters = text::to_characters(meant);
        // The middle of the struck part, as a share of the width, gives the letter before which
        // the doubt goes. If "50125 mg" starts at 100 and is 80 wide, a line from 100 to 120 has
        // its middle at 110: 10 / 80 of 8 letters is 1, so the doubt stands behind the "5". The
        // first line that fits ends the search.
        const double share = ((left + right) / 2 - piece.left) / piece.width;
        letters.insert(static_cast<std::size_t>(share * static_cast<double>(letters.size())), 1, DOUBT);
        return text::from_characters(letters);
    }
    return meant;
}

// The number of a note isn't one, which stands behind a word.
bool takes_exponent(std::string_view before)
{
    constexpr std::string_view UNITS[] = {"m", "cm", "mm", "km", "s", "min", "h"};
    const auto words = text::split_white_space(before);
    if (words.empty())
        return false;
    const std::string_view word = words.back();
    // "kg/m" is judged by its "m". A word without a slash is taken whole.
    const std::string_view unit = word.substr(word.rfind('/') + 1);
    return word.ends_with("10") || std::ranges::find(UNITS, unit) != std::end(UNITS);
}

std::string in_small(std::string_view exponent)
{
    std::u32string small = text::to_characters(text::trim(exponent));
    // An en dash set as a minus becomes a hyphen first, so that both are raised alike.
    std::ranges::transform(small, small.begin(), [](char32_t character) {
        return text::raised(character == U'–' ? U'-' : character);
    });
    return text::from_characters(small);
}

// What the two texts have in common, and for each byte of it its place.
struct Bare {
    explicit Bare(std::string_view text)
    {
        // Blanks are left out, and both lists grow along with the letters, so letter i covers the
        // bytes from places[i] up to ends[i]. "10 mg" gives "10mg" with the places 0, 1, 3 and 4.
        for (std::size_t place = 0, end = 0; place < text.size(); place = end) {
            end = place + 1;
            std::string shown(text.substr(place, 1));
            // The "m" of a font of symbols, which one of the two may tell as a plain one.
            if (text.substr(place).starts_with('\xEF')) {
                const char32_t character = text::to_characters(text.substr(place, 3)).front();
                if (is_private_symbol(character)) {
                    const char32_t plain = character - 0xF000;
                    shown = text::from_characters({&plain, 1});
                    end = place + 3;
                }
            }
            if (std::string_view(" \t\r\n\f").find(shown.front()) != std::string_view::npos)
                continue;
            letters += shown;
            // A plain character above 0x7F takes two bytes here, and resize gives both the same
            // place.
            places.resize(letters.size(), place);
            ends.resize(letters.size(), end);
        }
    }

    std::string letters;
    std::vector<std::size_t> places;
    std::vector<std::size_t> ends;
};

}

std::vector<PdfSign> signs_in_layout(const std::string& xml, const std::vector<std::vector<PdfLine>>& lines)
{
    pugi::xml_document document;
    // What can't be read to its end tells of its beginning.
    document.load_buffer(xml.data(), xml.size(), pugi::parse_default | pugi::parse_ws_pcdata);
    std::vector<PdfSign> signs;
    std::map<std::string, FontKind> fonts;
    std::size_t number = 0;
    for (const pugi::xml_node page : document.child("pdf2xml").children("page")) {
        const std::vector<PdfLine> none;
        // Pages and drawings are matched by their position. A page without a drawing gets no
        // lines, and is judged by its fonts and heights alone.
        const std::vector<PdfLine>& drawn = number < lines.size() ? lines[number] : none;
        ++number;
        const std::vector<Piece> pieces = pieces_of(page, fonts);
        std::vector<PdfLine> bars;
        std::ranges::copy_if(drawn, std::back_inserter(bars),
                             [&](const PdfLine& line) { return is_bar(line, pieces); });
        // What the exponents stand behind, and whether it goes on.
        const Piece* base = nullptr;
        for (std::size_t index = 0; index < pieces.size(); ++index) {
            const Piece& piece = pieces[index];
            const Piece* const next = index + 1 < pieces.size() ? &pieces[index + 1] : nullptr;
            std::string meant = piece.text;
            if (piece.font == FontKind::SYMBOLS || piece.font == FontKind::ARROWS)
                meant = in_letters(piece.text, piece.font);
            else if (piece.font == FontKind::PICTURES)
                meant = text::from_characters({&UNKNOWN_SYMBOL, 1});
            // The base stays while raised pieces follow it, so an exponent in several pieces is
            // measured against the same "10". The font was settled before, so that what gets
            // raised is the symbol shown and not its code.
            if (!base || !is_raised(piece, *base))
                base = &piece;
            else if (takes_exponent(base->text))
                meant = in_small(meant);
            if ((index > 0 && next && is_fraction(pieces[index - 1], piece, *next)) ||
                std::ranges::any_of(bars, [&](const PdfLine& bar) { return stands_on(piece, bar); }))
                meant.insert(0, text::from_characters({&DOUBT, 1}));
            meant = with_struck(std::move(meant), piece, drawn);
            // The neighbours are recorded with their raw letters, not with what they mean, because
            // the text to be searched still has those.
            if (meant != piece.text)
                signs.push_back(
                    {index > 0 ? pieces[index - 1].text : "", piece.text, next ? next->text : "", meant});
        }
    }
    return signs;
}

// For "10", "9" and "/L" the sign is "9" between the two, meaning "⁹". In "109/L" the three are
// found at 0, the "9" covers bytes 2 up to 3, and the result is "10⁹/L". Places refer to the
// unchanged text, so one replacement doesn't shift the next.
std::string with_signs(const std::string& text, const std::vector<PdfSign>& signs, const Patience& patience)
{
    constexpr std::size_t ENOUGH = 24;
    // A text that has so little in common with its layout isn't searched for ever.
    constexpr int MOST_MISSES = 500;
    const Bare bare(text);
    std::map<std::size_t, std::pair<std::size_t, std::string>> changes;
    std::size_t last = 0;
    int misses = 0;
    for (const PdfSign& sign : signs) {
        patience.spend();
        const std::string letters = Bare(sign.letters).letters;
        std::string before = Bare(sign.before).letters;
        // Keeps the end of what stands before, and below the beginning of what stands after. The
        // limit counts bytes and may cut a character, which does no harm to a search by bytes.
        before.erase(0, before.size() - std::min(before.size(), ENOUGH));
        const std::string after = Bare(sign.after).letters.substr(0, ENOUGH);
        if (letters.empty() || misses == MOST_MISSES)
            continue;
        // Counted as a miss in advance and taken back on a hit, so only signs that weren't found
        // add up.
        ++misses;
        // What stands in another column may come in another order.
        for (const std::string& wanted : {before + letters + after, before + letters, letters + after}) {
            // Without anything around it, a lone "9" would match the first one anywhere.
            if (wanted == letters)
                continue;
            // Goes on from the last hit, so that repeated passages are met in turn, and starts
            // again from the top if that fails.
            std::size_t found = bare.letters.find(wanted, last);
            if (found == std::string::npos)
                found = bare.letters.find(wanted);
            if (found == std::string::npos)
                continue;
            const std::size_t start = found + (wanted.starts_with(before) ? before.size() : 0);
            changes[bare.places[start]] = {bare.ends[start + letters.size() - 1], sign.meant};
            last = start;
            --misses;
            break;
        }
    }
    std::string result;
    std::size_t position = 0;
    for (const auto& [start, change] : changes) {
        // The map is sorted by place. A change that begins inside a part already replaced is
        // dropped, since its letters are gone.
        if (start < position)
            continue;
        result.append(text, position, start - position).append(change.second);
        position = change.first;
    }
    return result.append(text, position);
}

}
