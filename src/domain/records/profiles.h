#pragma once

#include "domain/records/focus_areas.h"
#include "domain/records/visual_identity.h"

namespace vellamor
{

CHOICE(DataOrigin, MANUAL, ORCID, PUBMED, CROSSREF, OPENALEX, IMPORTED, DERIVED)
CHOICE(GrammaticalPerson, FIRST, THIRD)

struct Affiliation {
    std::string organization;
    std::optional<std::string> role;
    std::optional<std::string> department;
    std::optional<std::int32_t> start_year;
    std::optional<std::int32_t> end_year;
    DataOrigin origin{};
};
RECORD(Affiliation, organization, role, department, start_year, end_year, origin)

// How the author speaks. Formality and technical level go from 1 to 5.
struct BrandVoice {
    std::uint8_t formality = 3;
    std::uint8_t technical_level = 2;
    std::uint16_t pace_wpm = 150;
    std::vector<std::string> own_expressions;
    std::vector<std::string> forbidden_expressions;
    std::vector<std::string> allowed_hooks;
    std::string default_cta;
    GrammaticalPerson grammatical_person{};
    std::vector<std::string> approved_examples;
    std::uint32_t preferred_length_words = 180;
};
RECORD(BrandVoice, formality, technical_level, pace_wpm, own_expressions, forbidden_expressions,
       allowed_hooks, default_cta, grammatical_person, approved_examples, preferred_length_words)

struct BrandProfile {
    std::string identity_id;
    std::string full_name;
    std::string professional_title;
    std::string specialty;
    std::string bio;
    std::vector<Affiliation> affiliations;
    BrandVoice voice;
    VisualIdentity visual;
    bool name_image_consent = false;
    std::optional<std::string> name_image_consent_at;
    std::string occupation;
    std::vector<FocusArea> focus_areas;
    std::optional<std::string> onboarding_completed_at;
    std::string updated_at;
};
RECORD(BrandProfile, identity_id, full_name, professional_title, specialty, bio, affiliations, voice, visual,
       name_image_consent, name_image_consent_at, DEFAULTED(occupation), DEFAULTED(focus_areas),
       onboarding_completed_at, updated_at)
DOCUMENT(BrandProfile)

// A relationship that pieces about its entity, products or topics must state. The days of the period are
// written 2024-03-01.
struct ConflictDisclosure {
    std::string id;
    std::string identity_id;
    std::string entity;
    std::string relationship;
    std::vector<std::string> products;
    std::vector<std::string> topics;
    std::optional<std::string> period_start;
    std::optional<std::string> period_end;
    std::string statement;
    bool sponsored_content = false;
    std::string created_at;
    std::string updated_at;
};
RECORD(ConflictDisclosure, id, identity_id, entity, relationship, products, topics, period_start, period_end,
       statement, sponsored_content, created_at, updated_at)
DOCUMENT(ConflictDisclosure)

}
