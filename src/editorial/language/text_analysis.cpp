/*
 * Measures the readability and style of a text and, when an audience is given, compares the
 * figures with that audience's profile. analyze_text first gathers the brand voice, the remembered
 * phrases and the speaking pace, then hands the same topic to both measurements, and last turns
 * the readability figures into notes. The profiles are one fixed table, looked up by the numeric
 * value of Audience.
 */
#include "editorial/language/text_analysis.h"

#include "core/text.h"
#include "domain/profiles.h"
#include "domain/scripts.h"
#include "editorial/memory/memory.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// By which nobody loses his breath.
constexpr std::uint32_t FEW_WORDS = 5;

const AudienceProfile& profile_of(Audience audience)
{
    // The enum value is the position in the list, so a new Audience needs its entry at the
    // matching place. A value beyond the end makes at() throw instead of reading past it.
    return audience_profiles().at(static_cast<std::size_t>(audience));
}

std::vector<std::string> notes_for(const AudienceProfile& profile, const ReadabilityMetrics& text)
{
    std::vector<std::string> notes;
    // Without an index the notes on sentences and terms are left out as well.
    if (!text.szigriszt_pazos)
        return notes;
    // An index equal to the minimum passes: where 65 is asked, 58 gives a note and 65 doesn't. The
    // upper target takes no part.
    if (profile.target_readability_min > *text.szigriszt_pazos)
        notes.push_back(
            fmt::format("Para «{}», el texto puede resultar denso (índice {:.0f}; orientativo ≥ {:.0f}).",
                        profile.label, *text.szigriszt_pazos, profile.target_readability_min));
    // Those that are too long are shown.
    if (!text.long_sentences.empty())
        notes.push_back(
            fmt::format("La frase más larga tiene {} palabras; para «{}» conviene no pasar de {}.",
                        text.max_sentence_words, profile.label, profile.max_sentence_words));
    // Both densities are fractions and become percentages only in the message: 0.08 against 0.05
    // reads as 8 % and 5 %.
    if (text.term_density > profile.max_term_density)
        notes.push_back(fmt::format("Densidad de términos técnicos del {:.0f} %; para «{}» es orientativo no "
                                    "superar el {:.0f} %.",
                                    text.term_density * 100, profile.label, profile.max_term_density * 100));
    return notes;
}

}

const std::vector<AudienceProfile>& audience_profiles()
{
    // Built on the first call and shared from then on, so references into it stay valid. The
    // numbers go by position: lowest and highest readability, words per sentence, term density.
    static const std::vector<AudienceProfile> profiles = {
        {Audience::GENERAL_PUBLIC,
         "Público general",
         "Personas sin formación sanitaria.",
         65,
         100,
         18,
         0.05,
         {"Explica cada término técnico la primera vez o sustitúyelo.", "Una idea por frase.",
          "Mantén las cautelas («puede», «en algunos casos») aunque simplifiques."}},
        {Audience::PATIENTS,
         "Pacientes",
         "Personas que conviven con la enfermedad y sus familias.",
         65,
         100,
         18,
         0.06,
         {"Habla de lo que pueden hacer y de cuándo consultar.",
          "No des indicaciones individuales: remite a su médico.",
          "Conserva condiciones y poblaciones («en mayores de 65»)."}},
        {Audience::RESIDENTS,
         "Residentes (MIR)",
         "Profesionales en formación.",
         50,
         80,
         24,
         0.14,
         {"Puedes usar terminología; prioriza el razonamiento clínico.",
          "Indica tipo de estudio y magnitud del efecto."}},
        {Audience::SPECIALISTS,
         "Especialistas",
         "Colegas de tu especialidad.",
         40,
         75,
         28,
         0.22,
         {"Ve al dato: población, comparador, desenlace, magnitud absoluta y relativa.",
          "Señala limitaciones y aplicabilidad."}},
        {Audience::RESEARCHERS,
         "Investigadores",
         "Personal investigador.",
         40,
         75,
         30,
         0.25,
         {"Diseño, tamaño muestral, incertidumbre y sesgos.", "Distingue asociación de causalidad."}},
        {Audience::PRESS,
         "Prensa",
         "Periodistas y comunicadores.",
         60,
         100,
         20,
         0.07,
         {"Titular fiel al resultado; sin promesas.", "Riesgo absoluto además del relativo.",
          "Declara conflictos de intereses."}},
        {Audience::CONGRESS,
         "Congreso",
         "Ponencia ante colegas.",
         45,
         80,
         24,
         0.20,
         {"Frases que se puedan decir en voz alta.", "Una lámina, un mensaje."}},
    };
    return profiles;
}

TextAnalysis analyze_text(AppContext& context, const EditorialAnalyzeArgs& args)
{
    constexpr std::size_t LONGEST = 400'000;
    // Checked before anything is read from the database; a text of exactly 400,000 still passes.
    if (text::length(args.text) > LONGEST)
        throw AppError::invalid_input("El texto es demasiado largo para analizarlo de una vez.");
    const BrandVoice voice = profiles::current(context.database).voice;
    const bool has_memory = is_memory_on(context.database);
    // With the memory off, the remembered phrases and terms drop out, but the forbidden
    // expressions of the brand voice still count.
    const RememberedPhrases remembered =
        has_memory ? remembered_phrases(context.database, args.line_id) : RememberedPhrases();
    std::vector<std::string> forbidden = voice.forbidden_expressions;
    forbidden.insert(forbidden.end(), remembered.forbidden.begin(), remembered.forbidden.end());

    const Topic topic(args.topic);
    Speech speech = {.pace_wpm = scripts::speaking_pace(context.database), .pauses_ms = args.pauses_ms};
    // A sentence may run a little past the advised length before it counts as long: for patients
    // the limit is 18 + 5 = 23, though the note names 18. Without an audience the default of
    // Speech stands.
    if (args.audience)
        speech.longest_sentence = profile_of(*args.audience).max_sentence_words + FEW_WORDS;
    // has_forbidden covers the brand voice and the memory together, and is true even if none of
    // those expressions occurs in the text.
    TextAnalysis analysis{.readability = readability_metrics(args.text, speech, remembered.terms, topic),
                          .style = analyze_style(args.text, forbidden, topic),
                          .memory_applied = has_memory,
                          .has_forbidden = !forbidden.empty()};
    // This has to follow the analysis, because the notes are drawn from its readability. Without
    // an audience both fields stay empty.
    if (args.audience) {
        analysis.audience_profile = profile_of(*args.audience);
        analysis.audience_notes = notes_for(*analysis.audience_profile, analysis.readability);
    }
    return analysis;
}

}
