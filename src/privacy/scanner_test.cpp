#include "privacy/scanner.h"

#include "core/json.h"

#include <gtest/gtest.h>

namespace vellamor::privacy
{

namespace
{

const ScanSubject SCRIPT{"script", "1"};

TextScanReport scan(std::string_view text)
{
    return Scanner(std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>()))
        .scan(SCRIPT, text);
}

}

TEST(Scanner, PositionsCountCharacters)
{
    const auto report = scan("Señor 👩‍⚕️ 12345678Z, 600 123 456");
    ASSERT_EQ(report.findings.size(), 2);
    EXPECT_EQ(to_json(report.findings[0].location), R"({"type":"TEXT","char_start":11,"char_end":20})");
    EXPECT_EQ(to_json(report.findings[1].location), R"({"type":"TEXT","char_start":22,"char_end":33})");
}

TEST(Scanner, SeparateTextsKnowNothingOfEachOther)
{
    const auto report = scan("\x1E\x1E¿Cuál es su DNI?\x1E\x1E"
                             "12345678A\x1E");
    ASSERT_EQ(report.findings.size(), 1);
    EXPECT_EQ(report.findings[0].rule, "ES_DNI_LETRA_NO_VALIDA");
    EXPECT_EQ(to_json(report.findings[0].location), R"({"type":"TEXT","char_start":20,"char_end":29})");
}

TEST(Scanner, ExcerptsNeverShowTheData)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"Ana", "•••"},
        {"José", "J•••"},
        {"García", "G•••••"},
        {"Ramírez", "Ra•••ez"},
        {"12345678901", "12•••••••01"},
        {"123456789012", "12••••••••12"},
        {"Fernández-Castillo", "Fe••••••••lo"},
        {" uno  dos tres cuatro cinco seis siete", "••• ••• t••• c••••• c•••• s•••"},
    };
    for (const auto& [text, masked] : cases)
        EXPECT_EQ(mask_excerpt(text), masked);

    const auto report = scan("Mujer de 45 años que vive en Soria.");
    ASSERT_EQ(report.findings.size(), 2);
    EXPECT_EQ(report.findings[1].excerpt_masked, "2 datos combinados: •• •• a••• · S••••");
}

TEST(Scanner, RedactionReplacesWhatNeedsAttention)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"", ""},
        {"Nada que ocultar el 03/04/2021.", "Nada que ocultar el 03/04/2021."},
        {"Tel. 600 123 456 y ana@example.es.", "Tel. [TELÉFONO] y [CORREO]."},
        {"Mujer de 45 años que vive en Soria.",
         "Mujer [DATO IDENTIFICATIVO] que vive en [DATO IDENTIFICATIVO]."},
        // The occupation ends within the name, whose rest must not stay.
        {"Paciente mujer de 45 años, trabaja como cuidadora de Carmen Ortega Ruiz.",
         "Paciente mujer [DATO IDENTIFICATIVO], [DATO IDENTIFICATIVO]."},
    };
    for (const auto& [text, redacted] : cases)
        EXPECT_EQ(scan(text).redacted_text, redacted);
}

TEST(Scanner, DecisionsAreRemembered)
{
    const auto memory = std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>());
    Scanner scanner(memory);
    const std::string text = "Llama al 600 123 456.";
    const auto resolution_in = [&](const ScanSubject& subject) {
        return scanner.scan(subject, text).findings.at(0).resolution;
    };
    const std::string fingerprint = memory->fingerprint(PrivacyCategory::PHONE, "600-123-456");

    memory->remember({fingerprint, "script:1", FindingResolution::ACCEPTED_RISK});
    EXPECT_EQ(resolution_in(SCRIPT), FindingResolution::ACCEPTED_RISK);
    EXPECT_EQ(resolution_in({"script", "2"}), FindingResolution::PENDING);

    memory->remember({fingerprint, "GLOBAL", FindingResolution::DISMISSED_FALSE_POSITIVE});
    EXPECT_EQ(resolution_in({"script", "2"}), FindingResolution::DISMISSED_FALSE_POSITIVE);
    const auto report = scanner.scan(SCRIPT, text);
    EXPECT_TRUE(report.findings.at(0).resolved_at);
    EXPECT_EQ(report.critical_pending, 0);
    EXPECT_EQ(report.redacted_text, text);

    memory->forget(SCRIPT, fingerprint);
    EXPECT_EQ(resolution_in(SCRIPT), FindingResolution::PENDING);
    EXPECT_EQ(scanner.scan(SCRIPT, text).critical_pending, 1);
}

TEST(Scanner, FingerprintsRecogniseDataInOtherSpellings)
{
    const ResolutionMemory memory("salt", {});
    const auto name = [&](std::string_view text) {
        return memory.fingerprint(PrivacyCategory::PERSON_NAME, text);
    };
    EXPECT_EQ(name("José  Núñez"), name("JOSE-NUNEZ"));
    // Stored decisions hang on it.
    EXPECT_EQ(name("José Núñez"), "7909a5b4ae7dc562d62b051a6a1b60254e8980ff5179166c0554f348ac29602b");
    EXPECT_NE(name("João"), name("JOÃO"));
    EXPECT_NE(name("José"), memory.fingerprint(PrivacyCategory::OTHER, "José"));
    EXPECT_NE(name("José"), ResolutionMemory("other", {}).fingerprint(PrivacyCategory::PERSON_NAME, "José"));
}

}
