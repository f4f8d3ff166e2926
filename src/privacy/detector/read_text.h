#pragma once

#include "core/pattern.h"

namespace vellamor::privacy
{

// A text as people read it: without what nobody sees, such as the soft hyphens of a PDF file or the signs
// that make "**Ana** <b>Gil</b>" bold, with blanks in "#AnaPérezGil", and with plain characters for
// "Mar&iacute;a", "ana&#64;correo.es" and "６００".
struct ReadText {
    explicit ReadText(std::string_view source);

    Span origin_of(const Span& span) const
    {
        return {origins[span.start].start, span.size() > 0 ? origins[span.end - 1].end : span.start};
    }

    std::string text;

private:
    // What of the source each byte stands for.
    std::vector<Span> origins;
};

}
