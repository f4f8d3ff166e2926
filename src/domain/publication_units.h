#pragma once

#include "domain/records/pieces.h"
#include "domain/records/scripts.h"

// How the text of a publication is parted. It is kept as a script.
namespace vellamor
{

CHOICE(UnitRole, BODY, ITEM, SLIDE, SUBJECT, PREHEADER, SECTION)

// A part of a publication that is written by itself: an item of a thread, a slide, the subject of a mail. Its
// id is that of the script's block that holds its text.
struct PublicationUnit {
    std::string id;
    UnitRole role{};
    std::optional<std::string> heading;
    std::string text;
    std::vector<std::string> source_ids;

    bool operator==(const PublicationUnit&) const = default;
};
RECORD(PublicationUnit, id, role, LEFT_OUT(heading), text, source_ids)

using Units = std::vector<PublicationUnit>;

// That of the units which make up the text itself.
UnitRole main_role(PieceKind kind);
bool has_heading(UnitRole role);
PublicationUnit empty_unit(std::string id, UnitRole role);

// Notes are none.
Units read_units(PieceKind kind, const Script& script);

}
