/*
 * Opens the backend on another thread while GTK can show a dialog about it, and waits for room on
 * the disk where that is lacking. The lock on the data folder decides which start goes on, and
 * that one listens for later starts, which bring its dialog or window to the front. The dialog
 * lives within wait(), whose main loop is ended by the finished work, by enough room or by the
 * user. Callbacks for GTK are handed over as idle calls, so that they run in that loop.
 */
#include "desktop/starting.h"

#include "core/finally.h"
#include "core/time.h"

#include <fmt/format.h>
#include <gtk/gtk.h>
#include <spdlog/spdlog.h>
#include <sys/file.h>

#include <fcntl.h>

#include <future>

namespace vellamor::desktop
{

namespace
{

// For an empty library, and for what the window itself keeps.
constexpr std::uintmax_t LEAST_ROOM = 50 << 20;
constexpr guint BEFORE_IT_IS_LONG_MS = 700;
constexpr guint BETWEEN_LOOKS_MS = 1000;
constexpr std::chrono::seconds LONGEST_END{60};

// The room on a disk can be asked only for a folder that exists: if /home/a/new/data isn't there
// yet, /home/a may answer for it. The climb ends at the root at the latest.
std::filesystem::path existing_part(std::filesystem::path folder)
{
    std::error_code unreadable;
    while (folder.has_relative_path() && !std::filesystem::exists(folder, unreadable))
        folder = folder.parent_path();
    return folder;
}

// As the backend holds it later: whoever has it is the only one who works on the folder. Nothing where the
// folder can't be written on yet.
std::optional<FileHandle> lock_of(const std::filesystem::path& data_folder)
{
    std::optional<FileHandle> lock;
    try {
        std::filesystem::create_directories(data_folder);
        lock.emplace(data_folder / "vellamor.lock", O_RDWR | O_CREAT);
    } catch (const std::system_error&) {
        // listen() then leaves summons empty and tries again when it is next called.
        return std::nullopt;
    }
    // One that still closes has no window to show any more, and is waited for.
    const Deadline until = std::chrono::steady_clock::now() + LONGEST_END;
    bool is_ending = false;
    // Asks without blocking, ten times a second. Unless the other one is about to end, the first
    // refusal is already the conflict; otherwise it has until the deadline.
    while (flock(lock->get(), LOCK_EX | LOCK_NB) != 0) {
        is_ending = is_ending || Summons::is_about_to_end(data_folder);
        if (!is_ending || std::chrono::steady_clock::now() > until)
            throw AppError::conflict("Vellamor ya está abierto con esta carpeta de datos.");
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return lock;
}

}

// GTK callbacks get a bare pointer to this, so it must keep its address and outlive them.
struct Starting::Parts {
    // A relative path such as data would leave existing_part() with an empty path instead of a
    // folder.
    explicit Parts(const std::filesystem::path& folder) : folder(std::filesystem::absolute(folder)) {}

    ~Parts() { close(); }

    // Fails when another start was first, which answers then.
    void listen()
    {
        // wait_for_room() may have listened before open() does.
        if (summons)
            return;
        // Outside the try, so that a conflict leaves open_backend() and the program can summon the
        // other start. Failing to listen costs no more than a warning.
        lock = lock_of(folder);
        try {
            if (lock)
                summons.emplace(folder, [this](std::string leave) { bring_to_front(std::move(leave)); });
        } catch (const std::exception& failure) {
            spdlog::warn("otro arranque no podrá mostrar esta ventana: {}", failure.what());
        }
    }

    void bring_to_front(std::string leave)
    {
        // show_instead() may set the window at the same time.
        const std::lock_guard lock(mutex);
        if (window)
            return window->show(std::move(leave));
        // There is no window yet, so the dialog comes forward, once a main loop runs. It may open
        // here for the first time; outside wait() there is none, and nothing happens.
        g_idle_add_once(
            [](gpointer parts) {
                auto& self = *static_cast<Parts*>(parts);
                self.open_dialog();
                if (self.dialog)
                    gtk_window_present(GTK_WINDOW(self.dialog));
            },
            this);
    }

    void open_dialog()
    {
        if (dialog || !is_waiting)
            return;
        // The title goes in as an argument, so that a percent sign in it isn't read as a format.
        dialog = gtk_message_dialog_new(nullptr, GTK_DIALOG_MODAL, GTK_MESSAGE_INFO, GTK_BUTTONS_NONE, "%s",
                                        title.c_str());
        gtk_window_set_title(GTK_WINDOW(dialog), "Vellamor");
        bar = gtk_progress_bar_new();
        gtk_box_pack_end(GTK_BOX(gtk_message_dialog_get_message_area(GTK_MESSAGE_DIALOG(dialog))), bar, FALSE,
                         FALSE, 8);
        gtk_dialog_add_button(GTK_DIALOG(dialog), "_Cerrar Vellamor", GTK_RESPONSE_CLOSE);
        g_signal_connect_swapped(dialog, "response", G_CALLBACK(+[](Parts* self) { self->give_up(); }), this);
        // It stays until what it tells of is over.
        g_signal_connect(dialog, "delete-event", G_CALLBACK(gtk_true), nullptr);
        tell(title, text);
        gtk_widget_show_all(dialog);
        // Has to follow show_all, which shows the bar too. While waiting for room there is no
        // progress to show.
        gtk_widget_set_visible(bar, can_end ? FALSE : TRUE);
    }

    void close()
    {
        // Emptied at once, so that the destructor finds nothing left to destroy after wait() has
        // closed it.
        if (dialog)
            gtk_widget_destroy(std::exchange(dialog, nullptr));
    }

    void give_up()
    {
        // What is half done to the data is finished first.
        has_given_up = true;
        // True while waiting for room. While the backend opens, the loop goes on until that is
        // done, and open_backend() then drops the backend.
        if (can_end)
            gtk_main_quit();
        else if (dialog)
            tell(title, "Se cerrará en cuanto termine lo que está haciendo.");
    }

    // Takes copies, so that give_up() can pass the title itself. Without a dialog the texts are
    // kept for open_dialog().
    void tell(std::string now, std::string more)
    {
        title = std::move(now);
        text = std::move(more);
        if (!dialog)
            return;
        g_object_set(dialog, "text", title.c_str(), "secondary-text", text.c_str(), nullptr);
    }

    // Runs the window until the work is done, or the user ends it.
    void wait()
    {
        // Set first, because open_dialog() refuses without it, and the end of the opening quits
        // the loop only while it is set.
        is_waiting = true;
        open_dialog();
        const guint beat = g_timeout_add(
            100,
            [](gpointer parts) -> gboolean {
                if (auto& self = *static_cast<Parts*>(parts); self.dialog)
                    gtk_progress_bar_pulse(GTK_PROGRESS_BAR(self.bar));
                return G_SOURCE_CONTINUE;
            },
            this);
        gtk_main();
        g_source_remove(beat);
        is_waiting = false;
        close();
    }

    std::uintmax_t room() const
    {
        std::error_code unreadable;
        const auto space = std::filesystem::space(existing_part(folder), unreadable);
        // If the room can't be found out, it counts as endless, so that nobody waits for it in
        // vain.
        return unreadable ? std::numeric_limits<std::uintmax_t>::max() : space.available;
    }

    // A library that is brought up to date is written once more.
    std::uintmax_t wanted_room() const
    {
        std::error_code missing;
        const auto library = std::filesystem::file_size(folder / "vellamor.sqlite", missing);
        // A library of 300 MB asks for 350 MB, a new one for 50 MB.
        return LEAST_ROOM + (missing ? 0 : library);
    }

    void wait_for_room()
    {
        can_end = true;
        // Already here, so that another start meanwhile shows this dialog instead of opening its
        // own.
        listen();
        const auto size = [](std::uintmax_t bytes) {
            // Rounded up: a single byte over 50 MB shows as 51 MB.
            return fmt::format("{} MB", (bytes + (1 << 20) - 1) >> 20);
        };
        const std::uintmax_t wanted = wanted_room();
        tell("No hay sitio en el disco para empezar",
             fmt::format("Vellamor necesita {} libres en {}, y hay {}. Vacía la papelera o lleva archivos a "
                         "otro disco: "
                         "en cuanto haya sitio, sigue por sí solo.",
                         size(wanted), existing_part(folder).string(), size(room())));
        const guint look = g_timeout_add(
            BETWEEN_LOOKS_MS,
            [](gpointer parts) -> gboolean {
                // Both are measured afresh each time, since files come and go while the dialog is
                // open.
                if (auto& self = *static_cast<Parts*>(parts); self.room() >= self.wanted_room())
                    gtk_main_quit();
                return G_SOURCE_CONTINUE;
            },
            this);
        wait();
        g_source_remove(look);
        can_end = false;
    }

    std::unique_ptr<app::Backend> open()
    {
        std::error_code missing;
        const bool is_first = !std::filesystem::exists(folder / "vellamor.sqlite", missing);
        tell(is_first ? "Preparando Vellamor" : "Abriendo tu biblioteca",
             is_first ? "Se crean las carpetas en las que guardará tu trabajo."
                      : "Si la última vez la usó una versión anterior, se pone al día. Con muchos datos "
                        "puede tardar unos "
                        "minutos: no apagues el equipo.");
        listen();
        // The backend takes it at once.
        lock.reset();
        auto opening = std::async(std::launch::async, [this] {
            // Runs when the opening fails as well, or the loop would never end. If the work
            // finishes just before gtk_main() starts, the idle call waits for the loop and ends it
            // then.
            const Finally end_waiting([this] {
                g_idle_add_once(
                    [](gpointer parts) {
                        if (static_cast<Parts*>(parts)->is_waiting)
                            gtk_main_quit();
                    },
                    this);
            });
            return std::make_unique<app::Backend>(AppContext::Options{.data_dir = folder});
        });
        // Mostly it is done before anybody would read about it.
        if (opening.wait_for(std::chrono::milliseconds(BEFORE_IT_IS_LONG_MS)) != std::future_status::ready)
            wait();
        // Also throws what the opening threw, for open_backend() to judge.
        return opening.get();
    }

    const std::filesystem::path folder;
    std::string title;
    std::string text;
    GtkWidget* dialog = nullptr;
    GtkWidget* bar = nullptr;
    bool is_waiting = false;
    bool can_end = false;
    bool has_given_up = false;
    // Guards the window pointer; the dialog and its flags belong to the thread of the main loop.
    std::mutex mutex;
    Window* window = nullptr;
    std::optional<FileHandle> lock;
    // Last, so that it is destroyed before the window pointer and the mutex that its callback
    // uses.
    std::optional<Summons> summons;
};

Starting::Starting(const std::filesystem::path& data_folder) : parts(std::make_unique<Parts>(data_folder)) {}

// Defined here because Parts is complete only in this file.
Starting::~Starting() = default;

std::unique_ptr<app::Backend> Starting::open_backend()
{
    std::error_code missing;
    // Asked once before the loop, as a failed attempt may already have left a file there.
    const bool is_first = !std::filesystem::exists(parts->folder / "vellamor.sqlite", missing);
    while (true) {
        // An existing library is tried first, and its room is looked at only after a failure.
        if (is_first && parts->room() < parts->wanted_room())
            parts->wait_for_room();
        if (parts->has_given_up)
            return nullptr;
        try {
            auto backend = parts->open();
            // The user may have given up while it opened. Null tells the caller to end without a
            // window.
            return parts->has_given_up ? nullptr : std::move(backend);
        } catch (const std::exception& failure) {
            // A failure is put down to the disk only if room is lacking now; then it is tried
            // again after the wait. A conflict is passed on in any case, since room wouldn't help.
            if (to_app_error(failure).code == ErrorCode::CONFLICT || parts->room() >= parts->wanted_room())
                throw;
            parts->wait_for_room();
        }
    }
}

void Starting::show_instead(Window& window)
{
    // From here on, other starts bring up this window, which must stay alive as long as they are
    // answered.
    const std::lock_guard lock(parts->mutex);
    parts->window = &window;
}

void Starting::stop_answering()
{
    // Empty when listening failed or the folder couldn't be written on.
    if (parts->summons)
        parts->summons->end();
}

}
