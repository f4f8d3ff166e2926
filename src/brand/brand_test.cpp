#include "brand/component.h"
#include "brand/kit/colors.h"
#include "brand/kit/derivation.h"
#include "brand/kit/proposals.h"
#include "brand/kit/storage.h"
#include "brand/video/frame.h"
#include "core/context_fixture.h"
#include "core/fonts.h"
#include "core/hash.h"
#include "core/store/store.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/records/assets.h"
#include "domain/records/kinds.h"

#include <fmt/format.h>
#include <openssl/evp.h>

namespace vellamor::brand
{

static std::string to_base64(std::string_view bytes)
{
    std::string text(4 * ((bytes.size() + 2) / 3) + 1, '\0');
    text.resize(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                reinterpret_cast<const unsigned char*>(bytes.data()),
                                static_cast<int>(bytes.size())));
    return text;
}

class Brand : public ContextFixture
{
protected:
    Brand()
    {
        register_component(context, router);
        context.database.write([&](Transaction& transaction) {
            profiles::update(context, transaction,
                             [](BrandProfile& profile) { profile.full_name = "Dra. María de la Cruz"; });
        });
    }

    BrandState state() { return call<BrandState>("brand.get"); }

    BrandState save(const BrandKit& kit)
    {
        return call<BrandState>("brand.save", fmt::format(R"({{"kit":{}}})", to_json(kit)));
    }

    KitDerivation derive(const BrandKit& kit)
    {
        return call<KitDerivation>("brand.derive", fmt::format(R"({{"kit":{}}})", to_json(kit)));
    }

    std::vector<store::HistoryEntry> history()
    {
        return call<std::vector<store::HistoryEntry>>("brand.history");
    }

    template <class Result>
    Result import(std::string_view what, std::string_view bytes, std::string_view name = "a.ttf")
    {
        const Json ticket = call(fmt::format("brand.{}_begin", what),
                                 fmt::format(R"({{"original_name":"{}","license":" Propia "}})", name));
        const std::string id(ticket.at("upload_id").as_string());
        constexpr std::size_t CHUNK = 720 << 10;
        for (std::size_t index = 0; index * CHUNK < bytes.size(); ++index)
            call("brand.upload_chunk", fmt::format(R"({{"upload_id":"{}","index":{},"data_b64":"{}"}})", id,
                                                   index, to_base64(bytes.substr(index * CHUNK, CHUNK))));
        return call<Result>(fmt::format("brand.{}_commit", what),
                            fmt::format(R"({{"upload_id":"{}","sha256":"{}"}})", id, sha256(bytes)));
    }

    std::size_t count_files(const std::filesystem::path& folder)
    {
        std::error_code missing;
        return std::distance(std::filesystem::directory_iterator(folder, missing), {});
    }

    const std::filesystem::path marca = context.paths.root / "marca";
};

TEST_F(Brand, TheFirstSaveKeepsTheLookBeforeIt)
{
    const BrandState fresh = state();
    EXPECT_FALSE(fresh.saved);
    EXPECT_EQ(fresh.kit.public_name, "Dra. María de la Cruz");
    EXPECT_EQ(std::get<GeneratedLogo>(fresh.kit.logo).design.initials, "MC");

    BrandKit kit = fresh.kit;
    kit.palette.primary = "#112233";
    announced();
    const BrandState saved = save(kit);
    const std::string id = projects::current_identity(context).id;
    const auto events = announced();
    for (const EntityKind kind : {EntityKind::BRAND_KIT, EntityKind::BRAND_PROFILE})
        EXPECT_EQ(std::ranges::count(events, changed(kind, id)), 1);
    EXPECT_EQ(saved.revision, 1);
    EXPECT_TRUE(saved.can_undo);
    EXPECT_FALSE(saved.profile_differs);
    EXPECT_EQ(profiles::current(context).visual.primary_color, "#112233");
    ASSERT_EQ(history().size(), 2);
    EXPECT_EQ(history()[1].summary, "Identidad visual anterior (de Perfil)");

    const BrandState undone = call<BrandState>("brand.undo");
    EXPECT_EQ(to_json(undone.kit), to_json(fresh.kit));
    EXPECT_FALSE(undone.can_undo);
    EXPECT_EQ(failure_of([&] { call("brand.undo"); }).message, "No hay ningún guardado que deshacer.");
}

TEST_F(Brand, UndoGoesBackStepByStepUntilSomethingElseIsSaved)
{
    BrandKit kit = state().kit;
    for (const char* tagline : {"a", "b", "c"}) {
        kit.tagline = tagline;
        save(kit);
    }
    EXPECT_EQ(call<BrandState>("brand.undo").kit.tagline, "b");
    EXPECT_EQ(call<BrandState>("brand.undo").kit.tagline, "a");
    EXPECT_EQ(call<BrandState>("brand.restore", R"({"version":4})").kit.tagline, "c");
    EXPECT_EQ(call<BrandState>("brand.undo").kit.tagline, "a");
    EXPECT_EQ(failure_of([&] { call("brand.restore", R"({"version":99})"); }).code, ErrorCode::NOT_FOUND);
}

TEST_F(Brand, NoVersionIsLostBetweenTwoWindows)
{
    const BrandKit kit = state().kit;
    save(kit);
    {
        std::vector<std::jthread> windows;
        for (int window = 0; window < 2; ++window)
            windows.emplace_back([&, window] {
                for (int count = 0; count < 20; ++count) {
                    BrandKit own = kit;
                    own.tagline = fmt::format("{} {}", window, count);
                    router.dispatch(context, "brand.save",
                                    parse_json(fmt::format(R"({{"kit":{}}})", to_json(own))));
                    router.dispatch(context, "brand.undo", parse_json("{}"));
                }
            });
    }
    const auto versions = history();
    ASSERT_EQ(versions.size(), 82);
    for (std::size_t index = 0; index < versions.size(); ++index)
        EXPECT_EQ(versions[index].version, versions.size() - index);
    EXPECT_EQ(state().revision, 81);
    // Of all logos that were drawn, those of the last kit.
    EXPECT_EQ(count_files(marca / "logotipos"), 3);
}

TEST_F(Brand, WhatOthersHaveSavedMeanwhileStays)
{
    const BrandKit before = save(state().kit).kit;
    BrandKit theirs = before;
    theirs.tagline = "Cardióloga";
    save(theirs);
    BrandKit mine = before;
    mine.public_name = "María Cruz";
    const BrandKit both = call<BrandState>("brand.save", fmt::format(R"({{"kit":{},"before":{}}})",
                                                                     to_json(mine), to_json(before)))
                              .kit;
    EXPECT_EQ(both.public_name, "María Cruz");
    EXPECT_EQ(both.tagline, "Cardióloga");
}

TEST_F(Brand, ADamagedKitCanBeRestored)
{
    BrandKit kit = state().kit;
    kit.tagline = "Bien";
    save(kit);
    context.database.execute("UPDATE brand_kits SET data = '{\"schema_version\": 1}'");
    EXPECT_EQ(failure_of([&] { state(); }).code, ErrorCode::INTEGRITY);
    EXPECT_EQ(failure_of([&] { save(kit); }).message, "La marca guardada no se puede leer.");
    EXPECT_EQ(call<BrandState>("brand.restore", R"({"version":2})").kit.tagline, "Bien");
    EXPECT_TRUE(state().saved);
}

TEST_F(Brand, AFailedSaveChangesNothing)
{
    const BrandKit kit = save(state().kit).kit;
    const std::string profile = to_json(profiles::current(context));
    BrandKit other = kit;
    other.public_name = "Otra";
    context.database.execute(
        "CREATE TRIGGER full BEFORE UPDATE ON brand_kits BEGIN SELECT RAISE(ABORT, 'x'); END");
    EXPECT_EQ(failure_of([&] { save(other); }).code, ErrorCode::DATABASE);
    EXPECT_EQ(to_json(profiles::current(context)), profile);
    EXPECT_EQ(history().size(), 2);
    EXPECT_EQ(count_files(marca / "logotipos"), 3);
}

TEST_F(Brand, AKillLeavesNoHalfFileAndNoneWithoutItsRow)
{
    save(state().kit);
    const std::filesystem::path folder = marca / "logotipos";
    const std::filesystem::path logo = std::filesystem::directory_iterator(folder)->path();
    const auto arriving = [](std::filesystem::path path) { return path += ".recibiendo"; };
    std::filesystem::rename(logo, arriving(logo));
    write_file_atomic(arriving(folder / fmt::format("{}.svg", id_of(sha256("x")))), "half");
    write_file_atomic(folder / "Mi logo.svg", "of the author");
    std::filesystem::create_directories(marca / ".trabajo-1" / "fuentes");
    tidy_files(context);
    EXPECT_TRUE(std::filesystem::exists(logo));
    EXPECT_FALSE(std::filesystem::exists(marca / ".trabajo-1"));
    EXPECT_EQ(count_files(folder), 4);
}

TEST_F(Brand, KitsAreTidiedAndChecked)
{
    BrandKit kit = state().kit;
    kit.public_name = "  Rene\u0301  \t Pérez ";
    kit.palette.primary = "#e33a37";
    const KitDerivation derived = derive(kit);
    EXPECT_EQ(derived.kit.public_name, "René Pérez");
    EXPECT_EQ(derived.kit.palette.primary, "#E33A37");
    EXPECT_TRUE(derived.rec_warning);

    const auto refusal = [&](const std::function<void(BrandKit&)>& change) {
        BrandKit wrong = kit;
        change(wrong);
        return failure_of([&] { derive(wrong); }).message;
    };
    EXPECT_EQ(refusal([](BrandKit& kit) { kit.public_name = std::string(61, 'a'); }),
              "El nombre público no puede pasar de 60 caracteres.");
    EXPECT_EQ(refusal([](BrandKit& kit) { kit.tagline = "a\x07"; }),
              "El lema contiene caracteres no admitidos.");
    EXPECT_EQ(refusal([](BrandKit& kit) { kit.palette.text = "negro"; }),
              "«negro» no es un color válido. Usa el formato #RRGGBB.");
    EXPECT_EQ(refusal([](BrandKit& kit) { kit.safe_margin_pct = 5.99; }),
              "El margen seguro debe estar entre el 6 y el 15 % del lado corto.");
    EXPECT_EQ(refusal([](BrandKit& kit) { std::get<GeneratedLogo>(kit.logo).design.initials = "A.B"; }),
              "El monograma solo admite letras, cifras y los signos & y +.");
}

TEST_F(Brand, EachFailingPairIsMendedByItsFix)
{
    BrandKit kit = state().kit;
    kit.palette = {"#F7F0C0", "#444444", "#FFFDE7", "#777777", "#FFFFFF"};
    std::size_t mended = 0;
    for (const ContrastCheck& check : derive(kit).checks) {
        if (!check.fix)
            continue;
        BrandKit fixed = kit;
        std::string* colors[] = {&fixed.palette.primary, &fixed.palette.secondary, &fixed.palette.accent,
                                 &fixed.palette.text, &fixed.palette.background};
        *entry_of(colors, check.fix->token) = check.fix->color;
        const auto checks = derive(fixed).checks;
        EXPECT_TRUE(std::ranges::find(checks, check.id, &ContrastCheck::id)->passes) << check.id;
        ++mended;
    }
    EXPECT_EQ(mended, 4);
}

TEST(Colors, ArithmeticAgreesWithKnownValues)
{
    EXPECT_NEAR(contrast("#FFFFFF", "#000000"), 21, 1e-9);
    EXPECT_NEAR(contrast("#777777", "#FFFFFF"), 4.48, 0.005);
    for (const char* color : {"#1F5FA8", "#E33A37", "#00FF00", "#123456", "#808080"})
        EXPECT_EQ(hex_of(from_lch(to_lch(color_or_black(color)))), color);
    EXPECT_TRUE(looks_like_recording("#D93A30"));
    EXPECT_FALSE(looks_like_recording("#1F5FA8"));
    EXPECT_EQ(propose_palettes(" #1f5fa8 ").size(), 10);
    EXPECT_EQ(propose_palettes("#808080").size(), 4);
    EXPECT_TRUE(propose_palettes("#FFF9C4")[0].primary_adjusted);
}

TEST_F(Brand, LongNamesAreDrawnAsTheyAreInVideos)
{
    BrandKit kit = state().kit;
    kit.public_name = "Dra. María de los Ángeles Fernández-Villaverde y Etxeberria";
    kit.tagline = "Especialista en medicina familiar y comunitaria, y en comunicación de la salud";
    const VideoFrameLayout upright = derive(kit).video[1];
    EXPECT_EQ(upright.safe_top, 192);
    EXPECT_EQ(upright.safe_bottom, 307);
    EXPECT_EQ(upright.lower_third.font, "IBM Plex Sans");
    const auto begin = upright.script.find(",Lower,,");
    const std::string texts = upright.script.substr(begin, upright.script.find('\n', begin) - begin);
    EXPECT_GE(std::ranges::count(texts, 'N'), 3) << texts;
}

TEST_F(Brand, ARealFrameIsDrawnOnce)
{
    const BrandKit kit = state().kit;
    const auto draw = [&](const BrandKit& kit) {
        return call<VideoFrameImage>("brand.video_frame",
                                     fmt::format(R"({{"kit":{},"aspect":"HORIZONTAL16X9"}})", to_json(kit)));
    };
    const VideoFrameImage frame = draw(kit);
    EXPECT_EQ(frame.width, 960);
    const std::string picture = read_file(frame.path);
    EXPECT_TRUE(picture.starts_with("\x89PNG"));
    const auto drawn = std::filesystem::last_write_time(frame.path);
    EXPECT_EQ(draw(kit).path, frame.path);
    EXPECT_EQ(std::filesystem::last_write_time(frame.path), drawn);
    BrandKit other = kit;
    other.tagline = "Otra";
    EXPECT_NE(draw(other).path, frame.path);
    // The one before it and the folder of the work are gone.
    EXPECT_EQ(count_files(marca), 1);
    // What is drawn anew is the same picture.
    EXPECT_EQ(read_file(draw(kit).path), picture);
}

TEST_F(Brand, ALostFontGoesBackToWhereKitsLookForIt)
{
    const std::string bytes(packed_fonts()[0].contents);
    const ImportedFont font = import <ImportedFont>("font", bytes);
    EXPECT_EQ(font.family, "IBM Plex Sans");
    EXPECT_TRUE(font.present && font.usage.pdf);
    EXPECT_EQ(font.license, "Propia");
    BrandKit kit = state().kit;
    kit.typography.heading = ImportedFontChoice{font.id};
    save(kit);
    EXPECT_EQ(
        failure_of([&] { call("brand.font_delete", fmt::format(R"({{"id":"{}"}})", font.id)); }).message,
        "La marca guardada usa esta tipografía.");

    std::filesystem::remove(font.path);
    EXPECT_EQ(failure_of([&] { save(kit); }).code, ErrorCode::NOT_FOUND);
    EXPECT_EQ(to_json(import <ImportedFont>("font", bytes)), to_json(font));
    save(kit);

    call("brand.undo");
    call("brand.undo");
    call("brand.font_delete", fmt::format(R"({{"id":"{}"}})", font.id));
    EXPECT_EQ(count_files(marca / "fuentes"), 0);
    // All else of that version comes back.
    const BrandState older = call<BrandState>("brand.restore", R"({"version":2})");
    EXPECT_EQ(older.missing_fonts, std::vector{font.display_name});
    EXPECT_TRUE(std::holds_alternative<BuiltinFont>(older.kit.typography.heading));
    EXPECT_EQ(import <ImportedFont>("font", bytes).id, font.id);
    EXPECT_TRUE(call<BrandState>("brand.restore", R"({"version":2})").missing_fonts.empty());
}

TEST_F(Brand, WhatIsNoFontIsRefused)
{
    const auto refusal = [&](std::string_view bytes) {
        return failure_of([&] { import <ImportedFont>("font", bytes); }).message;
    };
    using namespace std::string_view_literals;
    EXPECT_EQ(refusal("\0\1\0\0\0\0\0"sv), "El archivo está vacío o incompleto.");
    EXPECT_EQ(refusal("\0\1\0\0\0\0\0\0\0\0\0\0"sv),
              "La fuente está dañada: no se han podido leer sus tablas.");
    EXPECT_EQ(refusal("wOFFxxxxxxxxxx"), "El archivo es WOFF (versión 1), que Vellamor no importa.");
    EXPECT_EQ(refusal("wOF2xxxxxxxxxxxxxxxxxxxxxxxxxxxx"), "El archivo WOFF2 está dañado o no es íntegro.");

    // Enough of it is there to draw every letter.
    const std::string_view whole = packed_fonts()[0].contents;
    EXPECT_EQ(refusal(whole.substr(0, whole.size() / 2)),
              "La fuente está dañada: el archivo no está entero.");
    std::string narrow(whole);
    const std::size_t widths = narrow.find("hmtx");
    std::size_t place = 0;
    std::size_t length = 0;
    for (std::size_t byte = 0; byte < 4; ++byte) {
        place = place << 8 | static_cast<unsigned char>(narrow[widths + 8 + byte]);
        length = length << 8 | static_cast<unsigned char>(narrow[widths + 12 + byte]);
    }
    std::fill_n(narrow.begin() + place, length, '\0');
    EXPECT_EQ(refusal(narrow), "La fuente está dañada: algunas de sus letras no se pueden dibujar.");
    EXPECT_EQ(count_files(marca / "fuentes"), 0);
}

namespace
{

std::string svg(std::string_view inside)
{
    return fmt::format("<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 10 5'>{}</svg>", inside);
}

}

TEST_F(Brand, OfALogoOnlyTheDrawingIsKept)
{
    const LogoAsset logo = import <LogoAsset>(
        "logo",
        svg("<style>.a{fill:url(#g)}</style><linearGradient id='g'/><script>alert(1)</script>"
            "<path class='a' onclick='x()' d='M0 0'/><image href='a.png'/><a "
            "href='https://x.org'><path/></a>"),
        "logo.svg");
    const std::string kept = read_file(logo.path);
    EXPECT_NE(kept.find("fill:url(#g)"), kept.npos);
    for (const char* gone : {"script", "onclick", "image", "x.org"})
        EXPECT_EQ(kept.find(gone), kept.npos) << gone;
    EXPECT_EQ(logo.notes.size(), 4) << to_json(logo.notes);
    EXPECT_EQ(logo.width, 10);

    BrandKit kit = state().kit;
    kit.logo = ImportedLogo{logo.asset_id};
    save(kit);
    EXPECT_EQ(profiles::current(context).visual.logo_asset_id, logo.asset_id);
    std::filesystem::remove(logo.path);
    EXPECT_TRUE(derive(kit).logo_error);
    EXPECT_EQ(import <LogoAsset>("logo", kept, "logo.svg").asset_id, logo.asset_id);
    EXPECT_FALSE(derive(kit).logo_error);
}

TEST_F(Brand, DrawingsThatWouldFreezeTheWindowAreRefused)
{
    std::string nested = "<path id='a0' d='M0 0h1'/>";
    for (int level = 1; level <= 6; ++level) {
        nested += fmt::format("<g id='a{}'>", level);
        for (int count = 0; count < 10; ++count)
            nested += fmt::format("<use href='#a{}'/>", level - 1);
        nested += "</g>";
    }
    EXPECT_EQ(failure_of([&] { import <LogoAsset>("logo", svg(nested), "l.svg"); }).message,
              "El SVG es demasiado complejo y no se importa.");
    const LogoAsset logo = import <LogoAsset>(
        "logo", svg("<filter id='f'><feTurbulence numOctaves='100000'/></filter><path filter='url(#f)'/>"),
        "l.svg");
    EXPECT_EQ(read_file(logo.path).find("100000"), std::string::npos);
}

}
