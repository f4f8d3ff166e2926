#pragma once

#include <gio/gio.h>

#include <memory>

namespace vellamor::screen
{

struct Release {
    void operator()(GVariant* value) const { g_variant_unref(value); }

    void operator()(GError* error) const { g_error_free(error); }

    void operator()(char* text) const { g_free(text); }

    template <class Object>
    void operator()(Object* object) const
    {
        g_object_unref(object);
    }
};

template <class T>
using Owned = std::unique_ptr<T, Release>;

}
