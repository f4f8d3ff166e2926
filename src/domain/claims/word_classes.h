#pragma once

#include "domain/claims/phrases.h"

// The words by which a claim is known. They are written as a sentence is read: in small letters without
// accents. Verbs are told by how they begin; any of their forms in the third person counts.
namespace vellamor::claims
{

// What does something to somebody's health: helping, harming, going up and down, delaying, easing, lasting.
bool is_effect_verb(std::string_view word);

extern const Phrases EFFECT_PHRASES;
// They say something only where the sentence says more than a title does.
extern const Phrases EFFECT_NOUNS;
// "es contagioso", "son seguras"
extern const Phrases HEALTH_QUALITIES;
// Of the author, his audience and his channel.
extern const Phrases TALK;
extern const Phrases FIRST_PERSON;

}
