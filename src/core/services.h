#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <typeindex>
#include <vector>

namespace vellamor
{

// What components offer each other, by the interface through which it is called. The interfaces live in core.
//
//     context.services.provide<TextScanner>(std::make_shared<Scanner>(memory));
//     if (const auto scanner = context.services.find<TextScanner>())
//         scanner->scan({"script", id}, text);
class Services
{
public:
    template <class Interface>
    void provide(std::shared_ptr<Interface> service)
    {
        const std::lock_guard lock(mutex);
        services[typeid(Interface)].push_back(std::move(service));
    }

    // The one provided last. Null when nobody offers it, which is a normal answer.
    template <class Interface>
    std::shared_ptr<Interface> find() const
    {
        const auto provided = all<Interface>();
        return provided.empty() ? nullptr : provided.back();
    }

    // In the order in which they were provided.
    template <class Interface>
    std::vector<std::shared_ptr<Interface>> all() const
    {
        std::vector<std::shared_ptr<Interface>> provided;
        const std::lock_guard lock(mutex);
        if (const auto found = services.find(typeid(Interface)); found != services.end())
            for (const auto& service : found->second)
                provided.push_back(std::static_pointer_cast<Interface>(service));
        return provided;
    }

private:
    mutable std::mutex mutex;
    std::map<std::type_index, std::vector<std::shared_ptr<void>>> services;
};

}
