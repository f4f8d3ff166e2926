#include "privacy/outside_questions.h"

#include "core/hash.h"
#include "core/records/arguments.h"
#include "domain/services/outside_questions.h"

#include <fmt/ranges.h>

#include <set>

namespace vellamor::privacy
{

namespace
{

// What the user allows holds for this very question, and until the program ends.
class Questions final : public OutsideQuestions
{
public:
    explicit Questions(std::shared_ptr<const Scanner> scanner) : scanner(std::move(scanner)) {}

    void require_allowed(const std::string& question) override
    {
        const std::string id = sha256(question);
        {
            const std::lock_guard lock(mutex);
            if (allowed.contains(id))
                return;
        }
        std::vector<std::string> data;
        for (const PrivacyFinding& finding : scanner->scan({"question", id}, question).findings)
            if (is_critical_pending(finding))
                data.push_back(finding.excerpt_masked);
        if (!data.empty())
            throw AppError(
                ErrorCode::PRIVACY_BLOCKED,
                fmt::format("No se ha enviado: lo que has escrito parece nombrar a un paciente ({}).",
                            fmt::join(data, " · ")))
                .with_recovery(
                    "Lo leerían servicios de fuera de este equipo. Quítalo, o di que puede salir así "
                    "y vuelve a intentarlo.")
                .with_remedy({"Puede salir así", "privacy.question_allow", id});
    }

    void allow(const std::string& id)
    {
        const std::lock_guard lock(mutex);
        allowed.insert(id);
    }

private:
    const std::shared_ptr<const Scanner> scanner;
    std::mutex mutex;
    std::set<std::string> allowed;
};

}

void watch_outside_questions(AppContext& context, Router& router,
                             const std::shared_ptr<const Scanner>& scanner)
{
    const auto questions = std::make_shared<Questions>(scanner);
    context.services.provide<OutsideQuestions>(questions);
    router.add("privacy.question_allow",
               [questions](AppContext&, const IdArg& args) { return questions->allow(args.id); });
}

}
