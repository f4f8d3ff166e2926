#include "library/ideas/ranking.h"

#include "core/json.h"
#include "core/text.h"
#include "core/time.h"
#include "library/likeness.h"
#include "library/matching.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::library
{

namespace
{

constexpr float MOST_LEARNED = 20;

struct OriginPoints {
    IdeaOrigin origin;
    float points;
    std::string_view label;
};

constexpr OriginPoints ORIGINS[] = {
    {IdeaOrigin::OWN_PUBLICATION, 6, "Es una publicación tuya"},
    {IdeaOrigin::GUIDELINE, 4, "Procede de una guía"},
    {IdeaOrigin::HEALTH_DAY, 3, "Efeméride sanitaria próxima"},
    {IdeaOrigin::AUDIENCE_QUESTION, 5, "Responde a una duda real de tu audiencia"},
    {IdeaOrigin::VERIFIED_MISINFORMATION, 4, "Desmiente desinformación ya contrastada"},
};

using Names = std::map<std::string_view, std::string_view>;

const Names ORIGIN_NAMES = {{"OWN_PUBLICATION", "publicación propia"},
                            {"PUBMED_QUERY", "búsqueda PubMed"},
                            {"OPENALEX", "OpenAlex"},
                            {"CROSSREF", "Crossref"},
                            {"GUIDELINE", "guía"},
                            {"HEALTH_DAY", "efeméride sanitaria"},
                            {"AUDIENCE_QUESTION", "duda de la audiencia"},
                            {"VERIFIED_MISINFORMATION", "desinformación contrastada"},
                            {"REUSED_TALK", "charla reutilizada"}};
const Names AUDIENCE_NAMES = {{"GENERAL_PUBLIC", "público general"},
                              {"PATIENTS", "pacientes"},
                              {"RESIDENTS", "residentes"},
                              {"SPECIALISTS", "especialistas"},
                              {"RESEARCHERS", "investigadores"},
                              {"PRESS", "prensa"},
                              {"CONGRESS", "congreso"}};
const Names EVIDENCE_NAMES = {{"GUIDELINE", "guía"},
                              {"SYSTEMATIC_REVIEW", "revisión sistemática"},
                              {"META_ANALYSIS", "metaanálisis"},
                              {"RANDOMIZED_TRIAL", "ensayo aleatorizado"},
                              {"OBSERVATIONAL", "estudio observacional"},
                              {"CASE_REPORT", "caso clínico"},
                              {"NARRATIVE_REVIEW", "revisión narrativa"},
                              {"PREPRINT", "preprint"},
                              {"EDITORIAL", "editorial"},
                              {"UNKNOWN", "sin clasificar"}};

std::string_view named(const Names& names, std::string_view code, std::string_view otherwise)
{
    const auto found = names.find(code);
    return found == names.end() ? otherwise : found->second;
}

template <class Choice>
std::string feature(std::string_view kind, Choice value)
{
    return fmt::format("{}={}", kind, to_text(value));
}

// Of the line's keywords those that title or summary have, in their order.
std::vector<std::size_t> matches(const Idea& idea, const RankedLine* line)
{
    std::vector<std::size_t> found;
    if (!line || line->keywords.empty())
        return found;
    const MatchedText text(fmt::format("{} {}", idea.title, idea.summary));
    for (std::size_t index = 0; index < line->keywords.size(); ++index)
        if (text.has_words(line->keywords[index].second))
            found.push_back(index);
    return found;
}

std::vector<std::string> features(const Idea& idea, const std::vector<RankedSource>& sources,
                                  const RankedLine* line, const std::vector<std::size_t>& keywords)
{
    std::vector<std::string> found = {feature("origin", idea.origin)};
    if (idea.suggested_kind)
        found.push_back(feature("kind", *idea.suggested_kind));
    if (idea.audience)
        found.push_back(feature("audience", *idea.audience));
    for (const RankedSource& source : sources)
        if (std::string evidence = feature("evidence", source.evidence_type);
            std::ranges::find(found, evidence) == found.end())
            found.push_back(std::move(evidence));
    for (const std::size_t index : keywords)
        found.push_back("keyword=" + line->keywords[index].second);
    return found;
}

// Adds up the reasons for one idea.
class Judge
{
public:
    void add(std::string feature, std::string label, float points)
    {
        explanation.score += points;
        explanation.contributions.push_back({std::move(feature), std::move(label), points});
    }

    void judge_age(const Idea& idea, std::chrono::system_clock::time_point now)
    {
        using Days = std::chrono::duration<double, std::ratio<86'400>>;
        const auto date = from_rfc3339(idea.origin_date);
        const double days = date ? std::max(Days(now - *date).count(), 0.0) : 0;
        const float points = days <= 7 ? 12 : days <= 30 ? 8 : days <= 90 ? 3 : 0;
        if (points > 0 && idea.origin != IdeaOrigin::HEALTH_DAY)
            add("recency", fmt::format("Reciente: detectada hace {:.0f} días", std::round(days)), points);
    }

    void judge_notices(const std::vector<RankedSource>& sources)
    {
        const auto has = [&](SourceNotice notice) {
            return std::ranges::any_of(sources, [&](const RankedSource& source) {
                return std::ranges::find(source.notices, notice) != source.notices.end();
            });
        };
        if (has(SourceNotice::RETRACTED) || has(SourceNotice::WITHDRAWN))
            add("notice=RETRACTED", "La fuente está retractada o retirada: revísala antes de usarla", -40);
        if (has(SourceNotice::EXPRESSION_OF_CONCERN))
            add("notice=EXPRESSION_OF_CONCERN", "La fuente tiene una expresión de preocupación", -20);
        if (has(SourceNotice::PREPRINT))
            add("notice=PREPRINT", "Preprint: todavía sin revisión por pares", -5);
    }

    void apply(const Tendencies& learned, const std::vector<std::string>& of_idea)
    {
        constexpr double SLIGHTEST = 0.05;
        constexpr float POINTS = 6;
        float sum = 0;
        for (const std::string& key : of_idea) {
            const auto tendency = learned.find(key);
            const double weight = tendency == learned.end() ? 0 : tendency->second.weight();
            if (std::abs(weight) < SLIGHTEST)
                continue;
            const float room = MOST_LEARNED - std::abs(sum);
            if (room <= 0)
                return;
            const float points = std::clamp(POINTS * static_cast<float>(weight), -room, room);
            add(key,
                fmt::format("{} ideas con {}", points > 0 ? "Sueles aceptar" : "Sueles descartar o posponer",
                            feature_label(key)),
                points);
            sum += points;
            explanation.learned = true;
        }
    }

    RankingExplanation explanation;
};

}

double Tendency::weight() const
{
    return std::clamp(std::log((positive + 1) / (negative + 1)), -2.0, 2.0);
}

RankedLine::RankedLine(const EditorialLine& line) : name(line.name)
{
    for (const std::string& keyword : line.keywords)
        keywords.emplace_back(keyword, lower_words(keyword));
}

std::vector<std::string> idea_features(const Idea& idea, const std::vector<RankedSource>& sources,
                                       const RankedLine* line)
{
    return features(idea, sources, line, matches(idea, line));
}

std::string feature_label(std::string_view feature)
{
    const std::size_t sign = feature.find('=');
    if (sign == feature.npos)
        return std::string(feature);
    const std::string_view kind = feature.substr(0, sign);
    const std::string_view value = feature.substr(sign + 1);
    if (kind == "kind") {
        std::string words = text::lower(value);
        std::ranges::replace(words, '_', ' ');
        return "formato: " + words;
    }
    if (kind == "origin")
        return fmt::format("origen: {}", named(ORIGIN_NAMES, value, "idea manual"));
    if (kind == "keyword")
        return fmt::format("palabra clave «{}»", value);
    if (kind == "audience")
        return fmt::format("audiencia: {}", named(AUDIENCE_NAMES, value, value));
    if (kind == "evidence")
        return fmt::format("tipo de evidencia: {}", named(EVIDENCE_NAMES, value, "otro"));
    return std::string(feature);
}

RankingExplanation rank_idea(const Idea& idea, const std::vector<RankedSource>& sources,
                             const RankedLine* line, const Tendencies& learned,
                             std::chrono::system_clock::time_point now)
{
    constexpr std::size_t MOST_KEYWORDS = 3;
    constexpr int USUAL_PRIORITY = 3;
    Judge judge;
    judge.add("base", "Punto de partida", 50);
    judge.judge_age(idea, now);
    const auto keywords = matches(idea, line);
    for (const std::size_t index : std::span(keywords).first(std::min(keywords.size(), MOST_KEYWORDS))) {
        const auto& [typed, normal] = line->keywords[index];
        judge.add("keyword=" + normal, fmt::format("Coincide con «{}» de la línea «{}»", typed, line->name),
                  5);
    }
    if (idea.priority != USUAL_PRIORITY)
        judge.add("priority", "Prioridad que le has dado",
                  static_cast<float>((std::clamp<int>(idea.priority, 1, 5) - USUAL_PRIORITY) * 4));
    if (const auto origin = std::ranges::find(ORIGINS, idea.origin, &OriginPoints::origin);
        origin != std::end(ORIGINS))
        judge.add(feature("origin", idea.origin), std::string(origin->label), origin->points);
    judge.judge_notices(sources);
    if (!learned.empty())
        judge.apply(learned, features(idea, sources, line, keywords));
    judge.explanation.score = std::clamp(judge.explanation.score, 0.0F, 100.0F);
    return std::move(judge.explanation);
}

}
