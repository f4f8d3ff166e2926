#include "app/backend.h"

#include "app/components.h"
#include "core/closing.h"

#include <spdlog/spdlog.h>

#include <cstdlib>

namespace vellamor::app
{

std::filesystem::path data_folder()
{
    if (const char* chosen = std::getenv("VELLAMOR_DATA_DIR"))
        return chosen;
    const char* data = std::getenv("XDG_DATA_HOME");
    if (data && *data == '/')
        return std::filesystem::path(data) / "app.vellamor.desktop";
    const char* home = std::getenv("HOME");
    if (!home)
        throw AppError(ErrorCode::NOT_FOUND, "No se ha encontrado la carpeta de datos del usuario.");
    return std::filesystem::path(home) / ".local/share/app.vellamor.desktop";
}

Backend::Backend(AppContext::Options options) : context(std::move(options))
{
    for (const RegisterComponent register_component : components())
        register_component(context, router);
}

void Backend::finish_work() const
{
    context.announce_end();
    const Deadline until = std::chrono::steady_clock::now() + std::chrono::seconds(15);
    for (const auto& finish : context.services.all<FinishWork>())
        try {
            (*finish)(until);
        } catch (const std::exception& failure) {
            spdlog::error("no se ha podido terminar un trabajo antes de cerrar: {}", failure.what());
        }
}

void end_soon()
{
    std::thread([] {
        std::this_thread::sleep_for(std::chrono::seconds(3));
        std::_Exit(1);
    }).detach();
}

}
