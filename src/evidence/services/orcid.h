#pragma once

#include "domain/records/profiles.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence::orcid
{

struct WorkRef {
    std::string title;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
};

// The public parts of one record. Nothing when the service doesn't know the person.
struct Person {
    std::optional<std::string> full_name;
    std::vector<Affiliation> affiliations;
    std::vector<WorkRef> works;
};

std::optional<Person> find(Requests& requests, const std::string& orcid_id, const Patience& patience);

}
