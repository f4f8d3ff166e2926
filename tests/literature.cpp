#include "core/json.h"
#include "domain/services/literature_fixture.h"

#include <iostream>

using namespace vellamor;

namespace
{

struct Mood {
    SourceProvider service{};
    ServiceMood mood;
};
RECORD(Mood, service, mood)

}

// Plays the bibliographic services for a browser. Says first where they are, for evidence.dev_endpoints, and
// then does what it is told line by line: {"title": …} is a new work, {"ui": …} a heading of the thesaurus,
// and
// {"service": "PUBMED", "mood": {"status": 503}} says how a service answers from now on. Answers each line,
// and ends with its input.
int main()
{
    Literature literature;
    std::cout << to_json(literature.addresses()) << std::endl;
    for (std::string line; std::getline(std::cin, line);) {
        try {
            const Json order = parse_json(line);
            if (member_at(order, "/service")) {
                const auto mood = from_value<Mood>(order);
                literature.set(mood.service, mood.mood);
            } else if (member_at(order, "/ui")) {
                literature.add(from_value<MadeUpHeading>(order));
            } else {
                literature.add(from_value<MadeUpWork>(order));
            }
            std::cout << "ok" << std::endl;
        } catch (const std::exception& fault) {
            std::cout << fault.what() << std::endl;
        }
    }
}
