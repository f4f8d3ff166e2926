#pragma once

#include "privacy/detector/detector.h"

// Everything that the detector can report. Of overlapping finds the one with the higher severity stays, then
// the one with the higher confidence.
namespace vellamor::privacy::rules
{

using enum PrivacySeverity;
using Category = PrivacyCategory;

// clang-format off
inline constexpr Rule EMAIL{"EMAIL", Category::EMAIL, CRITICAL, 0.98, REGEX};
inline constexpr Rule ES_DNI{"ES_DNI", Category::NIF_NIE, CRITICAL, 0.97, REGEX};
inline constexpr Rule ES_DNI_LABELLED{"ES_DNI_ETIQUETADO", Category::NIF_NIE, CRITICAL, 0.8, HEURISTIC};
inline constexpr Rule ES_DNI_WRONG_LETTER{"ES_DNI_LETRA_NO_VALIDA", Category::NIF_NIE, MEDIUM, 0.35, HEURISTIC};
inline constexpr Rule ES_NIE{"ES_NIE", Category::NIF_NIE, CRITICAL, 0.97, REGEX};
inline constexpr Rule ES_NIE_WRONG_LETTER{"ES_NIE_LETRA_NO_VALIDA", Category::NIF_NIE, MEDIUM, 0.4, HEURISTIC};
inline constexpr Rule MRN{"MRN", Category::MEDICAL_RECORD_NUMBER, CRITICAL, 0.92, REGEX};
inline constexpr Rule HOSPITAL_EPISODE_ID{"HOSPITAL_EPISODE_ID", Category::HOSPITAL_ID, CRITICAL, 0.85, REGEX};
// Of a file, which may be an office's as well.
inline constexpr Rule FILE_NUMBER{"HOSPITAL_EPISODE_ID", Category::HOSPITAL_ID, CRITICAL, 0.8, REGEX};
inline constexpr Rule PROFESSIONAL_LICENSE{"PROFESSIONAL_LICENSE", Category::HOSPITAL_ID, MEDIUM, 0.8, REGEX};
inline constexpr Rule BED_ROOM{"BED_ROOM", Category::HOSPITAL_ID, LOW, 0.5, REGEX};
inline constexpr Rule BED_ROOM_OF_PATIENT{"BED_ROOM", Category::HOSPITAL_ID, MEDIUM, 0.5, REGEX};
inline constexpr Rule HEALTH_CARD{"HEALTH_CARD", Category::HEALTH_CARD_NUMBER, CRITICAL, 0.9, REGEX};
inline constexpr Rule ES_CIP{"ES_CIP", Category::HEALTH_CARD_NUMBER, CRITICAL, 0.7, REGEX};
inline constexpr Rule US_SSN{"US_SSN", Category::OTHER, CRITICAL, 0.8, REGEX};
inline constexpr Rule IBAN{"IBAN", Category::OTHER, CRITICAL, 0.85, REGEX};
inline constexpr Rule PASSPORT{"PASSPORT", Category::OTHER, CRITICAL, 0.85, REGEX};
inline constexpr Rule CURP{"CURP", Category::OTHER, CRITICAL, 0.9, REGEX};
inline constexpr Rule NATIONAL_ID{"NATIONAL_ID", Category::OTHER, CRITICAL, 0.9, REGEX};
inline constexpr Rule ES_CAR_PLATE{"ES_CAR_PLATE", Category::OTHER, MEDIUM, 0.7, REGEX};
inline constexpr Rule PAYMENT_CARD{"PAYMENT_CARD", Category::OTHER, CRITICAL, 0.85, REGEX};
inline constexpr Rule PHONE_INTL{"PHONE_INTL", Category::PHONE, CRITICAL, 0.9, REGEX};
inline constexpr Rule PHONE_ES_LABELLED{"PHONE_ES_CONTEXTO", Category::PHONE, CRITICAL, 0.95, REGEX};
// Somebody's own, by what the head of its column says.
inline constexpr Rule PHONE_IN_TABLE{"PHONE_ES_CONTEXTO", Category::PHONE, CRITICAL, 0.96, REGEX};
inline constexpr Rule PHONE_ES{"PHONE_ES", Category::PHONE, CRITICAL, 0.75, REGEX};
inline constexpr Rule PHONE_ES_BARE{"PHONE_ES_SIN_FORMATO", Category::PHONE, MEDIUM, 0.5, REGEX};
inline constexpr Rule PHONE_US{"PHONE_US", Category::PHONE, CRITICAL, 0.8, REGEX};
inline constexpr Rule ADDRESS_ES{"ADDRESS_ES", Category::ADDRESS, CRITICAL, 0.8, REGEX};
inline constexpr Rule ADDRESS_JUDGED{"ADDRESS_JUDGED", Category::ADDRESS, CRITICAL, 0.6, HEURISTIC};
inline constexpr Rule ADDRESS_EN{"ADDRESS_EN", Category::ADDRESS, CRITICAL, 0.75, REGEX};
inline constexpr Rule POSTCODE{"POSTCODE", Category::ADDRESS, MEDIUM, 0.7, REGEX};
inline constexpr Rule BIRTH_DATE{"BIRTH_DATE", Category::AGE_OR_DATE, CRITICAL, 0.92, REGEX};
inline constexpr Rule BIRTH_DATE_UNSURE{"BIRTH_DATE", Category::AGE_OR_DATE, MEDIUM, 0.6, REGEX};
inline constexpr Rule CLINICAL_EVENT_DATE{"CLINICAL_EVENT_DATE", Category::AGE_OR_DATE, MEDIUM, 0.7, REGEX};
inline constexpr Rule DATE{"DATE", Category::AGE_OR_DATE, LOW, 0.4, REGEX};
inline constexpr Rule DATE_TEXT{"DATE_TEXT", Category::AGE_OR_DATE, LOW, 0.4, REGEX};
inline constexpr Rule AGE{"AGE", Category::AGE_OR_DATE, LOW, 0.5, REGEX};
inline constexpr Rule AGE_OVER_89{"AGE_OVER_89", Category::AGE_OR_DATE, MEDIUM, 0.5, REGEX};
inline constexpr Rule NAME_TITLE_PRIVATE{"NAME_TITLE_PRIVATE", Category::PERSON_NAME, CRITICAL, 0.85, HEURISTIC};
inline constexpr Rule NAME_TITLE_SINGLE{"NAME_TITLE_SINGLE", Category::PERSON_NAME, MEDIUM, 0.5, HEURISTIC};
inline constexpr Rule NAME_TITLE_PROFESSIONAL{"NAME_TITLE_PROFESSIONAL", Category::PERSON_NAME, MEDIUM, 0.6, HEURISTIC};
inline constexpr Rule NAME_PATIENT_CONTEXT{"NAME_PATIENT_CONTEXT", Category::PERSON_NAME, CRITICAL, 0.9, HEURISTIC};
inline constexpr Rule NAME_FIELD{"NAME_FIELD", Category::PERSON_NAME, CRITICAL, 0.9, HEURISTIC};
// Beside what nobody but its owner has.
inline constexpr Rule NAME_IN_TABLE{"NAME_FIELD", Category::PERSON_NAME, CRITICAL, 0.92, HEURISTIC};
inline constexpr Rule NAME_CALLED{"NAME_CALLED", Category::PERSON_NAME, CRITICAL, 0.85, HEURISTIC};
inline constexpr Rule NAME_CALLED_UNSURE{"NAME_CALLED", Category::PERSON_NAME, MEDIUM, 0.55, HEURISTIC};
inline constexpr Rule NAME_LONE{"NAME_CALLED", Category::PERSON_NAME, MEDIUM, 0.45, HEURISTIC};
inline constexpr Rule NAME_JUDGED{"NAME_JUDGED", Category::PERSON_NAME, MEDIUM, 0.4, HEURISTIC};
inline constexpr Rule NAME_JUDGED_SURE{"NAME_JUDGED", Category::PERSON_NAME, CRITICAL, 0.7, HEURISTIC};
inline constexpr Rule NUMBER_JUDGED{"NUMBER_JUDGED", Category::OTHER, MEDIUM, 0.3, HEURISTIC};
// Only judged: by itself it is no find.
inline constexpr Rule SAID_NUMBER{"SAID_NUMBER", Category::OTHER, LOW, 0.1, HEURISTIC};
inline constexpr Rule NAME_GIVEN_SURNAME{"NAME_GIVEN_SURNAME", Category::PERSON_NAME, MEDIUM, 0.6, HEURISTIC};
inline constexpr Rule NAME_GIVEN_SURNAME_CLINICAL{"NAME_GIVEN_SURNAME_CLINICAL", Category::PERSON_NAME, CRITICAL, 0.8, HEURISTIC};
inline constexpr Rule NAME_PUBLIC{"NAME_PUBLIC", Category::PERSON_NAME, LOW, 0.3, HEURISTIC};
inline constexpr Rule QUASI_IDENTIFIERS_2{"QUASI_IDENTIFIERS_2", Category::COMBINATION, MEDIUM, 0.5, HEURISTIC};
inline constexpr Rule QUASI_IDENTIFIERS_3{"QUASI_IDENTIFIERS_3", Category::COMBINATION, CRITICAL, 0.75, HEURISTIC};
// clang-format on

}
