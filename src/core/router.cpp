#include "core/router.h"

#include "core/error.h"
#include "core/json.h"
#include "core/records/events.h"
#include "core/typescript.h"

#include <fmt/format.h>

namespace vellamor
{

void Router::insert(std::string name, Method method)
{
    if (methods.contains(name))
        throw std::logic_error(fmt::format(
            "comando duplicado: {} (cada componente registra los suyos bajo su propio prefijo)", name));
    methods.emplace(std::move(name), std::move(method));
}

void Router::read_arguments(const std::string& name, const Type& type, const Json& args, void* target)
{
    // Of one type with the arguments, which may be a whole book: nothing is copied.
    static const Json none = boost::json::object();
    try {
        type.read(args.is_null() ? none : args, target);
    } catch (const JsonError& error) {
        throw AppError::invalid_input("Los argumentos del comando no son válidos.")
            .with_detail(fmt::format("{}: {}", name, error.what()));
    }
}

std::string Router::dispatch(AppContext& context, std::string_view name, const Json& args) const
{
    const auto method = methods.find(name);
    if (method == methods.end())
        throw AppError(ErrorCode::NOT_FOUND, "Comando desconocido.").with_detail(std::string(name));
    try {
        return method->second.call(context, args);
    } catch (...) {
        throw current_app_error();
    }
}

std::vector<std::string> Router::names() const
{
    std::vector<std::string> names;
    for (const auto& [name, method] : methods)
        names.push_back(name);
    return names;
}

std::string Router::contracts(const std::map<std::string, const Type*>& job_results,
                              const std::vector<const VariantType*>& events) const
{
    TypeScript types;
    const auto result = [&](const Type* type) { return type ? types.result(*type) : "null"; };
    std::map<std::string_view, std::string> results;
    for (const auto& [name, method] : methods)
        results[name] = result(method.result);
    std::string jobs;
    for (const auto& [kind, type] : job_results)
        jobs += fmt::format("    \"{}\": {};\n", kind, result(type));
    std::string event_types;
    for (const VariantType* const some : events)
        event_types += event_typescript(types, *some);
    std::string list;
    for (const auto& [name, method] : methods)
        list += fmt::format("    \"{}\": {{ args: {}; result: {} }};\n", name,
                            types.argument(*method.arguments), results[name]);
    return fmt::format("// Written by ./dev build from the records and methods of the backend.\n\n"
                       "{}export type AppEvent ={};\n\nexport type Methods = {{\n{}}};\n\n"
                       "// What the jobs of each kind leave behind.\nexport type JobResults = {{\n{}}};\n",
                       types.declarations(), event_types, list, jobs);
}

}
