#pragma once

#include "core/records/arguments.h"

#include <functional>

namespace vellamor
{

class AppContext;

// The table of the backend's methods. A method is a plain function: what it takes and returns tells the
// router how to read the request and write the reply, and the page's compiler what to expect.
//
//     router.add("jobs.get", [](AppContext& context, const IdArg& args) { return jobs::get(context, args.id);
//     });
class Router
{
public:
    template <class Function>
    void add(std::string name, Function method)
    {
        add(std::move(name), std::function(std::move(method)));
    }

    // The result as JSON text; every failure is an AppError.
    std::string dispatch(AppContext& context, std::string_view name, const Json& args) const;

    std::vector<std::string> names() const;

    // The text of ui/src/api/contracts.ts.
    std::string contracts(const std::map<std::string, const Type*>& job_results,
                          const std::vector<const VariantType*>& events) const;

private:
    struct Method {
        const Type* arguments;
        const Type* result;
        std::function<std::string(AppContext&, const Json&)> call;
    };

    template <class Result>
    void add(std::string name, std::function<Result(AppContext&)> method)
    {
        add(std::move(name), std::function([method = std::move(method)](AppContext& context, const NoArgs&) {
                return method(context);
            }));
    }

    template <class Result, class Arguments>
    void add(std::string name, std::function<Result(AppContext&, const Arguments&)> method);

    // Any other would come back to the first `add` without end.
    template <class Signature>
    void add(std::string, std::function<Signature>)
    {
        static_assert(std::is_void_v<Signature>,
                      "a method takes AppContext& and, if it wants any, its arguments as a const reference");
    }

    void insert(std::string name, Method method);
    static void read_arguments(const std::string& name, const Type& type, const Json& args, void* target);

    std::map<std::string, Method, std::less<>> methods;
};

template <class Result, class Arguments>
void Router::add(std::string name, std::function<Result(AppContext&, const Arguments&)> method)
{
    const auto call = [name, method = std::move(method)](AppContext& context, const Json& args) {
        Arguments arguments{};
        read_arguments(name, description<Arguments>, args, &arguments);
        std::string text;
        if constexpr (std::is_void_v<Result>) {
            method(context, arguments);
            text = "null";
        } else {
            const Result result = method(context, arguments);
            description<Result>.write(text, &result);
        }
        return text;
    };
    const Type* result = nullptr;
    if constexpr (!std::is_void_v<Result>)
        result = &description<Result>;
    insert(std::move(name), {&description<Arguments>, result, call});
}

}
