#include "domain/services/bibliography.h"

namespace vellamor
{

std::optional<SourceProvider> searched_service(std::string_view name)
{
    if (name == "pubmed")
        return SourceProvider::PUBMED;
    if (name == "crossref")
        return SourceProvider::CROSSREF;
    if (name == "openalex")
        return SourceProvider::OPENALEX;
    return std::nullopt;
}

}
