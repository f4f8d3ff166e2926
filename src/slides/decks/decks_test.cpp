#include "slides/decks/decks.h"

#include "core/context_fixture.h"
#include "core/store/history.h"
#include "core/store/search_index.h"
#include "core/store/stored_paths.h"
#include "domain/leaving/signed_form.h"
#include "domain/projects.h"
#include "domain/records/pieces.h"
#include "domain/records/sources.h"
#include "domain/services/deck_source.h"
#include "domain/services/text_scanner.h"
#include "slides/component.h"
#include "slides/decks/contents.h"
#include "slides/decks/patient_data.h"
#include "slides/decks/rules.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

const TextStyle STYLE = {.size = 36};

Slide slide(const std::string& id, std::vector<ElementContent> contents)
{
    Slide made = {.id = id, .name = "Lámina " + id};
    for (ElementContent& content : contents)
        made.elements.push_back({.id = fmt::format("{}-{}", id, made.elements.size()),
                                 .frame = {.x = 0.1, .y = 0.1, .w = 0.8, .h = 0.3},
                                 .content = std::move(content)});
    return made;
}

class DecksTest : public ContextFixture
{
protected:
    DecksTest() { register_component(context, router); }

    Deck create(const std::string& more = "")
    {
        return call<Deck>("slides.deck_create",
                          R"({"title":" Tos ","format_id":"CAROUSEL_4X5")" + more + "}");
    }

    Deck save(const Deck& deck, const std::string& more = "")
    {
        return call<Deck>("slides.deck_save", fmt::format(R"({{"deck":{}{}}})", to_json(deck), more));
    }

    std::vector<std::string> listed(const std::string& args = "{}")
    {
        std::vector<std::string> titles;
        const Json decks = call("slides.decks", args);
        for (const Json& summary : decks.as_array())
            titles.emplace_back(summary.at("title").as_string());
        return titles;
    }

    std::string add_piece(const std::string& id)
    {
        store::save(context, ContentPiece{.id = id, .project_id = projects::default_project(context).id});
        return id;
    }

    std::string with_id(const Deck& deck, const std::string& more = "") const
    {
        return fmt::format(R"({{"id":"{}"{}}})", deck.id, more);
    }

    void add_image(const std::string& project_id, const std::string& path)
    {
        context.database.execute(
            "INSERT INTO deck_images VALUES (?1, ?2, ?1, ?1, '', 1, 1, 1, '', '', NULL, '')", path,
            project_id);
    }
};

}

TEST_F(DecksTest, OfTwoWhoSaveTheSecondIsTold)
{
    Deck deck = create();
    EXPECT_EQ(deck.title, "Tos");
    deck.slides.push_back(slide("a", {TitleElement{"Fiebre", STYLE}}));
    Deck changed = deck;
    changed.project_id = changed.created_at = "otro";
    changed.piece_id = "otra";
    changed.format.kind = DeckKind::SLIDES;
    const Deck saved = save(changed);
    EXPECT_EQ(saved.revision, 2);
    EXPECT_EQ(saved.project_id, deck.project_id);
    EXPECT_EQ(saved.created_at, deck.created_at);
    EXPECT_EQ(saved.piece_id, std::nullopt);
    EXPECT_EQ(saved.kind, DeckKind::SLIDES);
    const AppError refusal = failure_of([&] { save(deck); });
    EXPECT_EQ(refusal.code, ErrorCode::CONFLICT);
    EXPECT_EQ(refusal.detail, "revisión guardada 2, recibida 1");
    EXPECT_EQ(to_json(call<Deck>("slides.deck_get", with_id(deck))), to_json(saved));
    EXPECT_EQ(projects::search(context, {.query = "fiebre"}).size(), 1);
    EXPECT_EQ(call("slides.decks").at(0).at("slide_count"), 1);
}

TEST_F(DecksTest, WhatIsRefusedLeavesNoTrace)
{
    Deck deck = create();
    deck.title = "Nada";
    deck.theme.logo_path = "/nunca/importada.png";
    announced();
    EXPECT_EQ(failure_of([&] { save(deck, R"(,"snapshot":true)"); }).message,
              "El mazo usa una imagen que no se ha importado en este proyecto.");
    EXPECT_EQ(listed(), std::vector<std::string>{"Tos"});
    EXPECT_TRUE(store::history(context, "deck", deck.id).empty());
    EXPECT_TRUE(announced().empty());
}

TEST_F(DecksTest, ARestoredVersionReplacesNothingForGood)
{
    Deck deck = create();
    deck.title = "Uno";
    deck = save(deck, R"(,"snapshot":true)");
    deck.title = "Dos";
    deck = save(deck);
    const Deck restored = call<Deck>("slides.deck_restore", with_id(deck, R"(,"version":1)"));
    EXPECT_EQ(restored.title, "Uno");
    EXPECT_EQ(restored.revision, deck.revision + 1);
    const auto versions = store::history(context, "deck", deck.id);
    ASSERT_EQ(versions.size(), 2);
    EXPECT_EQ(versions[0].summary, "Antes de restaurar la versión 1");
    EXPECT_EQ(versions[1].summary, "Revisión 2");
    EXPECT_EQ(failure_of([&] { call("slides.deck_restore", with_id(deck, R"(,"version":9)")); }).message,
              "No se ha encontrado: versión");
    EXPECT_EQ(store::history(context, "deck", deck.id).size(), 2);

    // They may name patients, and the user is told that they go.
    EXPECT_EQ(call("slides.deck_delete", with_id(deck)), true);
    EXPECT_EQ(call("slides.deck_delete", with_id(deck)), false);
    EXPECT_TRUE(store::history(context, "deck", deck.id).empty());
}

TEST_F(DecksTest, TheListLeavesOutWhatIsPutAway)
{
    const Deck deck = create();
    const Deck copy = call<Deck>("slides.deck_duplicate", with_id(deck));
    EXPECT_EQ(listed(), (std::vector<std::string>{"Tos (copia)", "Tos"}));
    call("slides.deck_archive", with_id(copy, R"(,"archived":true)"));
    EXPECT_EQ(listed(), std::vector<std::string>{"Tos"});
    EXPECT_EQ(listed(R"({"include_archived":true})").size(), 2);
    context.database.execute("UPDATE projects SET deleted_at = 'hoy'");
    EXPECT_TRUE(listed(R"({"include_archived":true})").empty());
}

TEST_F(DecksTest, ADamagedDeckHidesNoOther)
{
    create();
    for (const char* damage : {"data = '{'", "data = '{}'", "kind = '?'"}) {
        const Deck damaged = create();
        context.database.execute(fmt::format("UPDATE decks SET {} WHERE id = ?", damage), damaged.id);
    }
    std::string states;
    const Json decks = call("slides.decks");
    for (const Json& deck : decks.as_array())
        states += deck.at("damaged").as_bool() ? "damaged " : "whole ";
    EXPECT_EQ(states, "damaged damaged damaged whole ");
}

TEST_F(DecksTest, ATemplateGivesItsSlidesButNoPictureOfAnotherProject)
{
    Deck deck = create();
    add_image(deck.project_id, "/a/logo.png");
    deck.theme.logo_path = "/a/logo.png";
    deck.theme.accent = "#123456";
    deck.slides.push_back(slide("a", {FigureElement{.image_path = "/a/logo.png"}}));
    deck = save(deck);
    const std::string id(
        call("slides.template_save", fmt::format(R"({{"deck_id":"{}","name":" Mía "}})", deck.id))
            .at("id")
            .as_string());
    call("slides.deck_delete", with_id(deck));

    const std::string from_template = fmt::format(R"(,"template_id":"{}")", id);
    const Deck near = create(from_template);
    EXPECT_EQ(near.theme.accent, "#123456");
    EXPECT_NE(near.slides.at(0).id, "a");
    EXPECT_EQ(picture_paths(near).size(), 2);
    const Project other = projects::create(context, {.name = "Otro"});
    const Deck far = create(from_template + fmt::format(R"(,"project_id":"{}")", other.id));
    EXPECT_TRUE(picture_paths(far).empty());
    EXPECT_EQ(call("slides.template_delete", fmt::format(R"({{"id":"{}"}})", id)), true);
    EXPECT_EQ(failure_of([&] { create(from_template); }).message, "No se ha encontrado: plantilla");
}

TEST_F(DecksTest, ALinkIsNoChangeOfTheDeck)
{
    const Deck deck = create();
    create();
    announced();
    for (const auto& [piece, events] :
         {std::pair(add_piece("a"), 2), {add_piece("b"), 3}, {std::string(" "), 2}}) {
        announced();
        const Deck linked =
            call<Deck>("slides.deck_link_piece", with_id(deck, fmt::format(R"(,"piece_id":"{}")", piece)));
        EXPECT_EQ(linked.piece_id.value_or(" "), piece);
        EXPECT_EQ(announced().size(), events);
        EXPECT_EQ(linked.updated_at, deck.updated_at);
        EXPECT_EQ(call("slides.decks").at(1).at("id"), Json(deck.id));
    }
    EXPECT_EQ(save(deck).revision, 2);
    EXPECT_EQ(failure_of([&] { create(R"(,"piece_id":"x")"); }).message,
              "No se ha encontrado: pieza a la que vincular el mazo");
}

TEST_F(DecksTest, PicturesFollowAMovedFolderInOldVersionsToo)
{
    Deck deck = create();
    add_image(deck.project_id, "/a/b/foto.png");
    deck.slides.push_back(slide("a", {FigureElement{.image_path = "/a/b/foto.png"}}));
    deck = save(deck, R"(,"snapshot":true)");
    context.database.write(
        [&](Transaction& transaction) { store::move_paths(context, transaction, "/a", "/c"); });
    const Deck restored = call<Deck>("slides.deck_restore", with_id(deck, R"(,"version":1)"));
    EXPECT_EQ(picture_paths(restored), std::vector<std::string>{"/c/b/foto.png"});
}

TEST_F(DecksTest, OthersReadWhatVisibleSlidesSay)
{
    struct Scanner final : TextScanner {
        explicit Scanner(AppContext& context) : context(context) {}

        TextScanReport scan(const ScanSubject&, std::string_view) override { return {}; }

        void keep_findings(const ScanSubject& subject, std::string_view text) override
        {
            scanned = text;
            store::save(context, PrivacyFinding{.id = "f",
                                                .subject_type = subject.type,
                                                .subject_id = subject.id,
                                                .severity = PrivacySeverity::CRITICAL});
        }

        AppContext& context;
        std::string scanned;
    };

    const auto scanner = std::make_shared<Scanner>(context);
    context.services.provide<TextScanner>(scanner);

    Deck deck = create(fmt::format(R"(,"piece_id":"{}")", add_piece("p")));
    deck.slides = {slide("a", {TextElement{"Oculto", STYLE}}),
                   slide("b", {FigureElement{.alt = "Una mano", .caption = " Piel "},
                               QuoteElement{"Cura", "Ruiz", "s1", STYLE},
                               BibliographyElement{"Referencias", {"s2", "s1"}, STYLE}})};
    deck.slides[0].hidden = true;
    deck.slides[1].notes = "Despacio";
    save(deck);

    const auto source = context.services.find<DeckSource>();
    const auto texts = source->decks_of_piece("p");
    ASSERT_EQ(texts.size(), 1);
    std::vector<std::string> said;
    for (const LeavingText& text : texts[0].leaving.texts)
        if (text.is_statement && text.slide_number > 0)
            said.push_back(
                fmt::format("{} {} {} {}", text.slide_number, text.id, text.text, text.source_ids.size()));
    EXPECT_EQ(said, (std::vector<std::string>{"1 titulo Tos 0", "1 notas Despacio 0", "1 b-0 Piel 0",
                                              "1 b-1 Cura 1", "1 b-1 Ruiz 1", "1 b-2 Referencias 2"}));
    EXPECT_EQ(texts[0].source_ids, (std::vector<std::string>{"s1", "s2"}));
    EXPECT_EQ(texts[0].critical_pending, 1);
    EXPECT_EQ(scanner->scanned,
              "Tos\nOculto\nDespacio\nUna mano\nPiel\nCura\nRuiz\nReferencias\nLámina a\nLámina b");
    EXPECT_EQ(source->piece_of_deck(deck.id), "p");
    // Without a piece, nobody else searches what its references and interests say.
    store::save(context,
                SourceRecord{.id = "s1", .provider = SourceProvider::MANUAL, .title = "Caso de Ana"});
    store::save(context, SourceRecord{.id = "s2", .title = "Publicado"});
    Deck alone = create();
    alone.slides = {slide("a", {BibliographyElement{"", {"s1", "s2"}, STYLE}})};
    alone = save(alone);
    EXPECT_FALSE(call<DeckSearch>("slides.deck_search", with_id(alone)).is_missing);
    EXPECT_EQ(scanner->scanned, "Tos\nLámina a\nCaso de Ana");
    EXPECT_EQ(source->piece_of_deck("x"), std::nullopt);
    call("slides.deck_archive", with_id(deck, R"(,"archived":true)"));
    EXPECT_TRUE(source->decks_of_piece("p").empty());
}

// If this changes, every signature over a deck falls.
TEST(DeckContent, ASignatureCoversTheseBytes)
{
    Deck deck = {.id = "d", .title = "Tos «seca»", .kind = DeckKind::SLIDES};
    deck.format = {.id = "F", .label = "4:3", .width = 64, .height = 48, .safe = {0.05, 0.06, 0.1, 0}};
    deck.theme.logo_path = "/l.png";
    deck.slides = {slide("a", {TitleElement{"Uno\n2", {.size = 33.5, .color = "#FFFFFF"}}, ShapeElement{}})};
    EXPECT_EQ(
        leaving::signed_form(deck),
        R"(["d","Tos «seca»","SLIDES",{"id":"F","label":"4:3","kind":"CAROUSEL","width":64,"height":48,"safe":{"top":)"
        R"(0.05,"right":0.06,"bottom":0.1,"left":0.0},"safe_note":""},{"id":"","name":"","background":"","surface":"",)"
        R"("text":"","muted":"","accent":"","accent_text":"","heading_font":"PLEX_SANS","body_font":"PLEX_SANS",)"
        R"("logo_path":"/l.png","show_logo":false,"show_page_number":false,"footer_text":""},[{"id":"a","name":)"
        R"("Lámina a","background":null,"elements":[{"id":"a-0","frame":{"x":0.1,"y":0.1,"w":0.8,"h":0.3},"content":)"
        R"({"type":"TITLE","text":"Uno\n2","style":{"size":33.5,"bold":false,"align":"LEFT","color":"#FFFFFF",)"
        R"("shrink":false}},"locked":false},{"id":"a-1","frame":{"x":0.1,"y":0.1,"w":0.8,"h":0.3},"content":{"type":)"
        R"("SHAPE","shape":"RECTANGLE","fill":null,"stroke":null,"stroke_width":0.0},"locked":false}],"notes":"",)"
        R"("hidden":false}]])");
}

namespace
{

struct Rule {
    std::string broken;
    std::function<void(Deck&)> breaks;
};

ElementContent chart(std::size_t series, std::size_t categories)
{
    return ChartElement{
        .categories = std::vector<std::string>(categories),
        .series = std::vector(series, ChartSeries{.values = std::vector<std::optional<double>>(categories)}),
        .style = STYLE};
}

ElementContent table(std::size_t rows, std::size_t columns)
{
    return TableElement{.rows = std::vector(rows, std::vector<std::string>(columns)), .style = STYLE};
}

Deck sound_deck()
{
    Deck deck = {.title = "x"};
    deck.format.width = deck.format.height = 64;
    for (std::string* colour : {&deck.theme.background, &deck.theme.surface, &deck.theme.text,
                                &deck.theme.muted, &deck.theme.accent, &deck.theme.accent_text})
        *colour = "#aB0129";
    return deck;
}

std::function<void(Deck&)> shows(ElementContent content)
{
    return [content](Deck& deck) { deck.slides = {slide("a", {content})}; };
}

}

TEST(DeckRules, HoldUpToTheirLimits)
{
    std::string enies;
    for (int count = 0; count < 20'000; ++count)
        enies += "ñ";
    const std::vector<std::function<void(Deck&)>> sound = {
        [&](Deck& deck) { deck.theme.footer_text = enies; },
        [](Deck& deck) { deck.format.width = 8192; },
        [](Deck& deck) { deck.format.safe.top = 0.4; },
        // So is the folder of a project called "Dolor... qué hacer".
        [](Deck& deck) { deck.theme.logo_path = "/Dolor... qué hacer/logo..png"; },
        [](Deck& deck) { deck.slides = std::vector<Slide>(1); },
        shows(chart(8, 50)),
        shows(chart(0, 60)),
        shows(table(20, 20)),
        shows(table(0, 0)),
        shows(BulletsElement{std::vector<std::string>(100), false, STYLE}),
        shows(ShapeElement{.stroke_width = 200}),
    };
    for (std::size_t index = 0; index < sound.size(); ++index) {
        Deck deck = sound_deck();
        sound[index](deck);
        EXPECT_NO_THROW(check_deck(deck)) << index;
    }

    const std::vector<Rule> rules = {
        {"versión de esquema 2 no admitida", [](Deck& deck) { deck.schema_version = 2; }},
        {"el pie supera los 20000 caracteres", [&](Deck& deck) { deck.theme.footer_text = enies + "n"; }},
        {"el formato debe medir entre 64 y 8192 px por lado", [](Deck& deck) { deck.format.height = 63; }},
        {"la zona segura debe estar entre 0 y 0,4", [](Deck& deck) { deck.format.safe.left = NAN; }},
        {"el color de superficie debe tener el formato #RRGGBB",
         [](Deck& deck) { deck.theme.surface = "#12345"; }},
        {"la ruta del logotipo no es válida", [](Deck& deck) { deck.theme.logo_path = "/a/../b"; }},
        {"la ruta de una imagen no es válida", shows(FigureElement{.image_path = "a.png"})},
        {"supera las 200 láminas", [](Deck& deck) { deck.slides.resize(201); }},
        {"hay identificadores de lámina repetidos", [](Deck& deck) { deck.slides.resize(2); }},
        {"hay identificadores de componente repetidos",
         [](Deck& deck) {
             deck.slides = {slide("a", {ShapeElement{}})};
             deck.slides[0].elements[0].id = "a";
         }},
        {"una lámina supera los 60 componentes",
         [](Deck& deck) { deck.slides = {slide("a", std::vector<ElementContent>(61, ShapeElement{}))}; }},
        {"la posición o el tamaño de un componente no son válidos",
         [](Deck& deck) {
             deck.slides = {slide("a", {ShapeElement{}})};
             deck.slides[0].elements[0].frame.x = -1.01;
         }},
        {"el cuerpo de letra debe estar entre 6 y 600 px", shows(TitleElement{"", {.size = 5.9}})},
        {"una lista supera las 100 viñetas",
         shows(BulletsElement{std::vector<std::string>(101), false, STYLE})},
        {"una tabla supera las 400 celdas", shows(table(20, 21))},
        {"todas las filas de una tabla deben tener las mismas columnas",
         shows(TableElement{.rows = {{"", ""}, {""}}, .style = STYLE})},
        {"un gráfico tiene demasiados datos (máx. 60 categorías y 8 series)", shows(chart(8, 51))},
        {"cada serie de un gráfico necesita un valor por categoría",
         shows(ChartElement{.series = {{.name = "", .values = {1}}}, .style = STYLE})},
        {"el grosor de trazo no es válido", shows(ShapeElement{.stroke_width = -1})},
    };
    for (const Rule& rule : rules) {
        Deck deck = sound_deck();
        rule.breaks(deck);
        std::string message;
        try {
            check_deck(deck);
        } catch (const AppError& refusal) {
            message = refusal.message;
        }
        EXPECT_EQ(message, fmt::format("El mazo no es válido: {}.", rule.broken));
    }
}

}
