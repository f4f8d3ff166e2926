#include "core/egress/request.h"

#include <fmt/format.h>

namespace vellamor
{

std::int64_t size_of(const EgressBody& body)
{
    std::size_t size = 0;
    if (const auto* text = std::get_if<TextBody>(&body))
        size = text->text.size();
    if (const auto* form = std::get_if<AudioForm>(&body)) {
        size = form->audio.bytes().size();
        for (const auto& [name, value] : form->fields)
            size += name.size() + value.size();
    }
    return static_cast<std::int64_t>(size);
}

std::optional<std::string> content_type_of(const EgressBody& body)
{
    if (const auto* text = std::get_if<TextBody>(&body))
        return text->content_type;
    if (const auto* form = std::get_if<AudioForm>(&body))
        return fmt::format("multipart/form-data ({})", content_type_of(form->audio.kind()));
    return std::nullopt;
}

std::string method_of(const EgressRequest& request)
{
    if (!request.method.empty())
        return request.method;
    return std::holds_alternative<std::monostate>(request.body) ? "GET" : "POST";
}

}
