#pragma once

#include "core/pattern.h"
#include "domain/services/screen_text_reader.h"
#include "privacy/detector/detector.h"
#include "privacy/pictures/tesseract.h"

namespace vellamor::privacy
{

// What is written in a picture, as one text: rows from top to bottom, with a tab where a row has a wide gap.
// So a number keeps the label that stands beside it, by which the detector knows what it is.
struct PictureText {
    struct Word {
        Span span;
        NormRect rect;
        double confidence = 0;
    };

    // Width of the picture by its height.
    double aspect = 1;
    std::string text;
    // In the order of the text.
    std::vector<Word> words;
    // What stands between two tabs or ends of rows.
    std::vector<Span> phrases;
    // Each is one thing with all that is written on it, the largest first.
    std::vector<NormRect> labels = {};
};

PictureText arrange(const ReadPage& page);

// A number may be lost in one reading and stand rightly in the other: takes those of the other one, in the
// places where they stand.
ReadPage with_numbers_of(ReadPage page, const ReadPage& other);

// What of the text is the data that was found.
std::vector<Span> data_of(const DetectorMatch& match);

// Of one person, by which somebody is known.
bool is_number(const DetectorMatch& match);

// Around the words that hold the data, with a little room, or the whole label on which they stand.
NormRect place_of(const PictureText& picture, const DetectorMatch& match);

// Nobody should be warned of names that were guessed in specks and patterns.
bool is_legible(const PictureText& picture, const DetectorMatch& match);

NormRect united(const NormRect& one, const NormRect& other);

// How large the part is that both cover.
double shared(const NormRect& one, const NormRect& other);

std::vector<ScreenPhrase> phrases_of(const PictureText& picture, const std::vector<DetectorMatch>& matches);

}
