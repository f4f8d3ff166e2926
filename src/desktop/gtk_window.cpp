// The window on desktops with GTK.
#include "desktop/window.h"

#include "core/process/tools.h"
#include "desktop/input_order.h"
#include "page/page.h"

#include <fmt/format.h>
#include <gdk/gdkwayland.h>
#include <glib-unix.h>
#include <spdlog/spdlog.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>
#include <webkit2/webkit2.h>

#include <csignal>
#include <future>
#include <stdexcept>

namespace vellamor::desktop
{

namespace
{

constexpr guint BETWEEN_PINGS_S = 2;
constexpr const char* SCHEME = "vellamor";
constexpr const char* PAGE_ADDRESS = "vellamor://localhost/";
// What shows until the page is painted: first the window's, then the view's.
constexpr const char* BACKGROUND = "#" PAGE_BACKGROUND;
constexpr const char* WINDOW_STYLE = "window { background: #" PAGE_BACKGROUND "; }";

// Comes before every script of the page; ui/src/api/connection.ts says what it expects.
constexpr const char* BRIDGE = R"(
window.vellamor = (() => {
    const { rpc, enlarge, say } = window.webkit.messageHandlers;
    const unanswered = new Set();
    let asked = 0;
    let ended = 0;
    let check = () => {};
    let keys = 0;
    addEventListener("keydown", (event) => {
        keys++;
        if (event.key !== "F20") return;
        event.stopImmediatePropagation();
        event.preventDefault();
        ended++;
        check();
    }, true);
    let clicked = { x: -1, y: -1 };
    let checkClick = () => {};
    addEventListener("mousedown", ({ clientX: x, clientY: y }) => {
        clicked = { x, y };
        checkClick();
    }, true);
    return {
        call(request) {
            const answer = rpc.postMessage(request);
            unanswered.add(answer);
            return answer.finally(() => unanswered.delete(answer));
        },
        enlarge: (times) => enlarge.postMessage(times),
        say: (text) => say.postMessage(text),
        // Waits for the key that end_typing() presses behind all others.
        async typed() {
            const wanted = ++asked;
            while (ended < wanted) await new Promise((goOn) => (check = goOn));
        },
        // Waits until no key has come for two seconds: a page that has stopped working holds up no click.
        async quiet() {
            for (let last; last !== keys; ) {
                last = keys;
                await new Promise((goOn) => setTimeout(goOn, 2000));
            }
        },
        // Waits until the last click was the one at this place.
        async clicked(x, y) {
            while (Math.hypot(clicked.x - x, clicked.y - y) > 2)
                await new Promise((goOn) => (checkClick = goOn));
        },
        // Waits for all answers, and for those to what the page asks for because of them.
        async settle() {
            do {
                await Promise.allSettled(unanswered);
                await new Promise((goOn) => setTimeout(goOn));
            } while (unanswered.size);
        },
    };
})();
)";

// What the user has to be asked before the page is left, once it has saved what it could; nothing when it may
// go. WebKit's own question waits only some milliseconds for a busy page and then takes its silence for an
// agreement.
constexpr const char* QUESTIONS_BEFORE_LEAVING = R"(
const saving = [];
const questions = [];
await Promise.race([vellamor.typed(), new Promise((goOn) => setTimeout(goOn, 5000))]);
dispatchEvent(new CustomEvent("vellamor://closing", { detail: saving }));
await Promise.race([Promise.allSettled(saving), new Promise((goOn) => setTimeout(goOn, 3000))]);
dispatchEvent(new CustomEvent("vellamor://leaving", { detail: questions }));
return questions.join("\n");
)";

// A page that really goes could not wait for the answers to what it still saves.
constexpr const char* LEAVE_PAGE = R"(
dispatchEvent(new PageTransitionEvent("pagehide"));
await vellamor.settle();
)";
constexpr guint LONGEST_LEAVING_S = 3;

constexpr const char* DELIVER_EVENT =
    R"(window.dispatchEvent(new CustomEvent("vellamor://event", { detail: JSON.parse(event) })))";

void on_main_thread(std::function<void()> work)
{
    g_idle_add_full(
        G_PRIORITY_DEFAULT,
        [](gpointer work) -> gboolean {
            (*static_cast<std::function<void()>*>(work))();
            return G_SOURCE_REMOVE;
        },
        new std::function(std::move(work)),
        [](gpointer work) { delete static_cast<std::function<void()>*>(work); });
}

// The same JSON without any character that is not ASCII. One of them doubles the room that the whole text
// takes on its way, and an answer may have megabytes, for which the page stands still.
std::string in_ascii(std::string_view json)
{
    std::string ascii;
    ascii.reserve(json.size() + json.size() / 8);
    const auto length = static_cast<std::int32_t>(json.size());
    for (std::int32_t at = 0; at < length;) {
        const std::int32_t start = at;
        while (at < length && static_cast<signed char>(json[at]) >= 0)
            ++at;
        ascii.append(json, start, at - start);
        if (at == length)
            break;
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(json.data(), at, length, character);
        if (!U_IS_BMP(character)) {
            fmt::format_to(std::back_inserter(ascii), "\\u{:04x}", +U16_LEAD(character));
            character = U16_TRAIL(character);
        }
        fmt::format_to(std::back_inserter(ascii), "\\u{:04x}", character);
    }
    return ascii;
}

GInputStream* stream_of(std::string contents)
{
    auto* kept = new std::string(std::move(contents));
    g_autoptr(GBytes) bytes = g_bytes_new_with_free_func(
        kept->data(), kept->size(), [](gpointer text) { delete static_cast<std::string*>(text); }, kept);
    return g_memory_input_stream_new_from_bytes(bytes);
}

void serve_page(WebKitURISchemeRequest* request, gpointer)
{
    page::PageFile file = page::page_file(webkit_uri_scheme_request_get_path(request));
    const auto size = static_cast<gint64>(file.contents.size());
    g_autoptr(GInputStream) stream = stream_of(std::move(file.contents));
    g_autoptr(WebKitURISchemeResponse) response = webkit_uri_scheme_response_new(stream, size);
    const std::string type(file.content_type);
    webkit_uri_scheme_response_set_content_type(response, type.c_str());
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    // For scripts, which see these headers only.
    soup_message_headers_append(headers, "Content-Type", type.c_str());
    soup_message_headers_append(headers, "Content-Security-Policy", std::string(page::PAGE_POLICY).c_str());
    webkit_uri_scheme_response_set_http_headers(response, headers);
    webkit_uri_scheme_request_finish_with_response(request, response);
}

// WebKit calls the host of a link as soon as somebody clicks it, whatever becomes of the click. And a proxy
// of the user's would be told the local server's token and the names of recordings.
void reach_this_machine_only(WebKitWebContext* context)
{
    constexpr const char* NOBODY = "http://127.0.0.1:9";
    constexpr const char* DIRECTLY[] = {"127.0.0.1", nullptr};
    WebKitNetworkProxySettings* settings = webkit_network_proxy_settings_new(NOBODY, DIRECTLY);
    webkit_website_data_manager_set_network_proxy_settings(
        webkit_web_context_get_website_data_manager(context), WEBKIT_NETWORK_PROXY_MODE_CUSTOM, settings);
    webkit_network_proxy_settings_free(settings);
}

// The page never leaves its own addresses, not even for a file that somebody drops beside its target.
gboolean decide_policy(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                       gpointer)
{
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
        return FALSE;
    WebKitNavigationAction* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const char* address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
    if (g_str_has_prefix(address, PAGE_ADDRESS))
        return FALSE;
    // A link that the user follows opens where he reads the web. Nothing else leaves the page.
    if (webkit_navigation_action_is_user_gesture(action) &&
        (g_str_has_prefix(address, "https://") || g_str_has_prefix(address, "http://")))
        gtk_show_uri_on_window(nullptr, address, GDK_CURRENT_TIME, nullptr);
    webkit_policy_decision_ignore(decision);
    return TRUE;
}

void show_title(WebKitWebView* view, GParamSpec*, GtkWindow* window)
{
    const char* title = webkit_web_view_get_title(view);
    if (title && *title)
        gtk_window_set_title(window, title);
}

// Without one WebKit would paint through a simulated card, which takes longer than to paint directly.
bool has_graphics_card()
{
    return std::filesystem::exists("/dev/dri");
}

// GTK matches capitals as they are, and cameras write "MP4".
std::string pattern_for(const std::string& extension)
{
    std::string pattern = "*.";
    for (const char letter : extension)
        pattern += {'[', g_ascii_tolower(letter), g_ascii_toupper(letter), ']'};
    return pattern;
}

struct Size {
    int width = 0;
    int height = 0;

    bool operator==(const Size&) const = default;

    bool holds(const Size& other) const { return width >= other.width && height >= other.height; }
};

Size smaller(const Size& one, const Size& other)
{
    return {std::min(one.width, other.width), std::min(one.height, other.height)};
}

// What the display on which the window is leaves free, less the window's own frame. Wayland doesn't tell
// where its panels are, so as much is taken off as they may need. Nothing while no display is known.
std::optional<Size> free_area(GtkWindow* window)
{
    constexpr int FRAME = 40;
    constexpr double LEFT_BY_PANELS = 0.85;
    GdkDisplay* display = gdk_display_get_default();
    GdkWindow* shown = gtk_widget_get_window(GTK_WIDGET(window));
    GdkMonitor* monitor =
        shown ? gdk_display_get_monitor_at_window(display, shown) : gdk_display_get_primary_monitor(display);
    if (!monitor)
        monitor = gdk_display_get_monitor(display, 0);
    if (!monitor)
        return std::nullopt;
    GdkRectangle area{};
    gdk_monitor_get_workarea(monitor, &area);
    if (GDK_IS_WAYLAND_DISPLAY(display))
        return Size{area.width, static_cast<int>(area.height * LEFT_BY_PANELS)};
    return Size{area.width, area.height - FRAME};
}

// The page shows all at once in this size. Where there is less room, it scrolls: the window asks for no more
// than it can have, or what stands at its edges would be out of sight.
constexpr Size LEAST = {1280, 800};
constexpr Size USUAL = {1440, 900};

void keep_size_within(GtkWindow* window, const Size& area)
{
    const Size least = smaller(LEAST, area);
    GdkGeometry geometry{};
    geometry.min_width = least.width;
    geometry.min_height = least.height;
    gtk_window_set_geometry_hints(window, nullptr, &geometry, GDK_HINT_MIN_SIZE);
}

// Leaves what belongs to a text. The page has no addresses to go back to, and stopping or reloading it would
// only lose what is being typed.
gboolean trim_context_menu(WebKitWebView*, WebKitContextMenu* menu, GdkEvent*, WebKitHitTestResult*, gpointer)
{
    constexpr WebKitContextMenuAction KEPT[] = {
        WEBKIT_CONTEXT_MENU_ACTION_CUT,           WEBKIT_CONTEXT_MENU_ACTION_COPY,
        WEBKIT_CONTEXT_MENU_ACTION_PASTE,         WEBKIT_CONTEXT_MENU_ACTION_DELETE,
        WEBKIT_CONTEXT_MENU_ACTION_SELECT_ALL,    WEBKIT_CONTEXT_MENU_ACTION_SPELLING_GUESS,
        WEBKIT_CONTEXT_MENU_ACTION_LEARN_SPELLING};
    g_autoptr(GList) items = g_list_copy(webkit_context_menu_get_items(menu));
    for (GList* entry = items; entry; entry = entry->next) {
        auto* item = WEBKIT_CONTEXT_MENU_ITEM(entry->data);
        if (std::ranges::find(KEPT, webkit_context_menu_item_get_stock_action(item)) == std::end(KEPT))
            webkit_context_menu_remove(menu, item);
    }
    return webkit_context_menu_get_n_items(menu) == 0;
}

// Beside the program in its build folder, and where it was installed.
void add_page_helper(WebKitWebContext* context, gpointer)
{
    for (const auto& folder : {program_folder(), program_folder().parent_path()})
        if (const auto helpers = folder / "lib/vellamor"; std::filesystem::is_directory(helpers))
            return webkit_web_context_set_web_extensions_directory(context, helpers.c_str());
}

using Chosen = std::optional<std::filesystem::path>;

void answer_choice(GtkNativeDialog* dialog, int response, std::promise<Chosen>* answer)
{
    g_autofree char* path =
        response == GTK_RESPONSE_ACCEPT ? gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog)) : nullptr;
    answer->set_value(path ? Chosen(path) : std::nullopt);
    delete answer;
    g_object_unref(dialog);
}

void show_chooser(GtkWindow* window, const app::FileChoice& choice, std::promise<Chosen>* answer)
{
    GtkFileChooserNative* dialog = gtk_file_chooser_native_new(
        choice.is_folder ? "Elegir una carpeta" : "Elegir un archivo", window,
        choice.is_folder ? GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER : GTK_FILE_CHOOSER_ACTION_OPEN, "_Elegir",
        "_Cancelar");
    if (!choice.extensions.empty()) {
        GtkFileFilter* filter = gtk_file_filter_new();
        gtk_file_filter_set_name(filter, "Archivos admitidos");
        for (const std::string& extension : choice.extensions)
            gtk_file_filter_add_pattern(filter, pattern_for(extension).c_str());
        gtk_file_chooser_add_filter(GTK_FILE_CHOOSER(dialog), filter);
        GtkFileFilter* all = gtk_file_filter_new();
        gtk_file_filter_set_name(all, "Todos los archivos");
        gtk_file_filter_add_pattern(all, "*");
        gtk_file_chooser_add_filter(GTK_FILE_CHOOSER(dialog), all);
    }
    gtk_native_dialog_set_modal(GTK_NATIVE_DIALOG(dialog), TRUE);
    g_signal_connect(dialog, "response", G_CALLBACK(answer_choice), answer);
    gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
}

}

struct Window::Parts {
    // What the page asks, and whether the window should close, before there is anybody to answer.
    std::vector<std::pair<std::string, Answer>> early_requests;
    bool is_close_wanted = false;
    Handlers handlers = {
        .on_request =
            [this](std::string request, Answer answer) {
                early_requests.emplace_back(std::move(request), std::move(answer));
            },
        .on_close_wanted = [this] { is_close_wanted = true; },
    };
    GtkWindow* window = nullptr;
    WebKitWebView* view = nullptr;
    // Stands in no window: only screen readers meet it.
    GtkWidget* spoken = nullptr;
    InputOrder input;
    // Whether the page has got so far as to ask for something.
    bool page_works = false;
    bool waits_for_consent = false;
    // Asked while the page doesn't answer.
    GtkWidget* patience_question = nullptr;
    // When the page was asked whether it answers, until it does.
    gint64 asked_at = 0;
    gint64 patient_until = 0;
    std::vector<guint> signals;
    // For which the window was made to fit.
    std::optional<Size> area;
    guint fitting = 0;
    bool waits_for_size = false;

    Parts();
    ~Parts();

    static WebKitWebContext* open_web_context();
    void make_view();
    void make_window();
    void fit_display();
    void fit_soon();
    void watch_displays();
    void ask_to_leave();
    void ask(const char* questions);
    void leave_page() const;

    static gboolean receive(WebKitUserContentManager*, JSCValue* message, WebKitScriptMessageReply* reply,
                            Parts* parts);
    static gboolean enlarge(WebKitUserContentManager*, JSCValue* times, WebKitScriptMessageReply* reply,
                            Parts* parts);
    static gboolean say(WebKitUserContentManager*, JSCValue* text, WebKitScriptMessageReply* reply,
                        Parts* parts);
    static void restart_page(WebKitWebView* view, WebKitWebProcessTerminationReason reason, Parts* parts);
    static gboolean ping(gpointer parts);
    static void note_answer(GObject*, GAsyncResult*, gpointer parts);
    void ask_for_patience();
};

Window::Parts::Parts()
{
    g_set_prgname("vellamor");
    // The program has chosen it already.
    gtk_disable_setlocale();
    if (!gtk_init_check(nullptr, nullptr))
        throw std::runtime_error("no hay pantalla en la que abrir la ventana");
    // Before the first widget, or GTK would read the light theme too.
    g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", TRUE, nullptr);
    make_view();
    make_window();
    const GSourceFunc ask_to_close = [](gpointer parts) -> gboolean {
        static_cast<Parts*>(parts)->handlers.on_close_wanted();
        return G_SOURCE_CONTINUE;
    };
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        signals.push_back(g_unix_signal_add(signal, ask_to_close, this));
}

Window::Parts::~Parts()
{
    // From here on they end the program as they would any other.
    for (const guint signal : signals)
        g_source_remove(signal);
    if (fitting)
        g_source_remove(fitting);
    g_signal_handlers_disconnect_by_data(gdk_screen_get_default(), this);
    gtk_widget_destroy(GTK_WIDGET(window));
    g_object_unref(spoken);
}

// Keeps nothing on disk: what the page shows of patients and recordings stays in the data folder.
WebKitWebContext* Window::Parts::open_web_context()
{
    WebKitWebContext* context = webkit_web_context_new_ephemeral();
    reach_this_machine_only(context);
    g_signal_connect(context, "initialize-web-extensions", G_CALLBACK(add_page_helper), nullptr);
    webkit_web_context_register_uri_scheme(context, SCHEME, serve_page, nullptr, nullptr);
    webkit_security_manager_register_uri_scheme_as_secure(webkit_web_context_get_security_manager(context),
                                                          SCHEME);
    // Whatever language the desktop speaks.
    constexpr const char* WRITTEN_IN[] = {"es_ES", nullptr};
    webkit_web_context_set_spell_checking_languages(context, WRITTEN_IN);
    webkit_web_context_set_spell_checking_enabled(context, TRUE);
    return context;
}

void Window::Parts::make_view()
{
    g_autoptr(WebKitWebContext) context = open_web_context();
    g_autoptr(WebKitUserContentManager) content = webkit_user_content_manager_new();
    g_autoptr(WebKitUserScript) bridge =
        webkit_user_script_new(BRIDGE, WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(content, bridge);
    g_signal_connect(content, "script-message-with-reply-received::rpc", G_CALLBACK(receive), this);
    webkit_user_content_manager_register_script_message_handler_with_reply(content, "rpc", nullptr);
    g_signal_connect(content, "script-message-with-reply-received::enlarge", G_CALLBACK(enlarge), this);
    webkit_user_content_manager_register_script_message_handler_with_reply(content, "enlarge", nullptr);
    g_signal_connect(content, "script-message-with-reply-received::say", G_CALLBACK(say), this);
    webkit_user_content_manager_register_script_message_handler_with_reply(content, "say", nullptr);

    // Else a recording would play only in the very moment of a click, and not once the backend has answered.
    g_autoptr(WebKitWebsitePolicies) policies =
        webkit_website_policies_new_with_policies("autoplay", WEBKIT_AUTOPLAY_ALLOW, nullptr);
    view = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager",
                                        content, "website-policies", policies, nullptr));
    GdkRGBA background{};
    gdk_rgba_parse(&background, BACKGROUND);
    webkit_web_view_set_background_color(view, &background);
    if (!has_graphics_card())
        webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(view),
                                                         WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    input.watch(view);
    g_signal_connect(view, "context-menu", G_CALLBACK(trim_context_menu), nullptr);
    g_signal_connect(view, "decide-policy", G_CALLBACK(decide_policy), nullptr);
    g_signal_connect(view, "web-process-terminated", G_CALLBACK(restart_page), this);
    g_timeout_add_seconds(BETWEEN_PINGS_S, ping, this);
    webkit_web_view_load_uri(view, PAGE_ADDRESS);
}

void Window::Parts::make_window()
{
    window = GTK_WINDOW(gtk_window_new(GTK_WINDOW_TOPLEVEL));
    gtk_window_set_title(window, "Vellamor");
    gtk_window_set_icon_name(window, "vellamor");
    const Size size = smaller(USUAL, free_area(window).value_or(USUAL));
    gtk_window_set_default_size(window, size.width, size.height);
    if (size != USUAL)
        gtk_window_maximize(window);
    watch_displays();
    g_autoptr(GtkCssProvider) style = gtk_css_provider_new();
    gtk_css_provider_load_from_data(style, WINDOW_STYLE, -1, nullptr);
    gtk_style_context_add_provider(gtk_widget_get_style_context(GTK_WIDGET(window)),
                                   GTK_STYLE_PROVIDER(style), GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
    const auto ask_to_leave = +[](GtkWidget*, GdkEvent*, Parts* parts) -> gboolean {
        parts->ask_to_leave();
        return TRUE;
    };
    g_signal_connect(window, "delete-event", G_CALLBACK(ask_to_leave), this);
    g_signal_connect(view, "notify::title", G_CALLBACK(show_title), window);
    spoken = GTK_WIDGET(g_object_ref_sink(gtk_label_new(nullptr)));
    AtkObject* notification = gtk_widget_get_accessible(spoken);
    atk_object_set_role(notification, ATK_ROLE_NOTIFICATION);
    atk_object_set_parent(notification, gtk_widget_get_accessible(GTK_WIDGET(window)));
}

// Once for each display, and whenever its room changes.
void Window::Parts::fit_display()
{
    const std::optional<Size> now = free_area(window);
    if (!now)
        return;
    const bool is_new = now != std::exchange(area, now);
    if (is_new)
        keep_size_within(window, *now);
    Size size;
    gtk_window_get_size(window, &size.width, &size.height);
    if (gtk_window_is_maximized(window) || now->holds(size))
        waits_for_size = false;
    else if (is_new) {
        gtk_window_maximize(window);
        waits_for_size = true;
        fit_soon();
    }
    // Not every desktop makes a window as large as its display.
    else if (std::exchange(waits_for_size, false)) {
        size = smaller(size, *now);
        gtk_window_resize(window, size.width, size.height);
    }
}

// While the window is being moved, it stays as it is.
void Window::Parts::fit_soon()
{
    constexpr guint UNTIL_SETTLED_MS = 300;
    const auto fit = [](gpointer data) -> gboolean {
        auto* parts = static_cast<Parts*>(data);
        parts->fitting = 0;
        parts->fit_display();
        return G_SOURCE_REMOVE;
    };
    if (fitting)
        g_source_remove(fitting);
    fitting = g_timeout_add(UNTIL_SETTLED_MS, fit, this);
}

// No desktop tells of all of this, so the window also looks when somebody comes back to it.
void Window::Parts::watch_displays()
{
    const auto look = +[](Parts* parts) -> gboolean {
        parts->fit_soon();
        return FALSE;
    };
    for (const char* change : {"configure-event", "focus-in-event", "notify::scale-factor"})
        g_signal_connect_swapped(window, change, G_CALLBACK(look), this);
    g_signal_connect_swapped(view, "enter-notify-event", G_CALLBACK(look), this);
    for (const char* change : {"monitors-changed", "size-changed"})
        g_signal_connect_swapped(gdk_screen_get_default(), change, G_CALLBACK(look), this);
}

void Window::Parts::ask_to_leave()
{
    // Who tries again has a page that doesn't answer.
    if (std::exchange(waits_for_consent, true))
        return handlers.on_close_wanted();
    end_typing(view);
    const auto take_answer = [](GObject* view, GAsyncResult* result, gpointer data) {
        auto* parts = static_cast<Parts*>(data);
        g_autoptr(JSCValue) answer =
            webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, nullptr);
        parts->waits_for_consent = false;
        g_autofree char* questions = answer ? jsc_value_to_string(answer) : nullptr;
        if (questions && *questions)
            parts->ask(questions);
        else
            parts->handlers.on_close_wanted();
    };
    webkit_web_view_call_async_javascript_function(view, QUESTIONS_BEFORE_LEAVING, -1, nullptr, nullptr,
                                                   nullptr, nullptr, take_answer, this);
}

void Window::Parts::ask(const char* questions)
{
    GtkWidget* question = gtk_message_dialog_new(window, GTK_DIALOG_MODAL, GTK_MESSAGE_QUESTION,
                                                 GTK_BUTTONS_NONE, "%s", questions);
    gtk_dialog_add_buttons(GTK_DIALOG(question), "_Seguir aquí", GTK_RESPONSE_CANCEL, "_Cerrar Vellamor",
                           GTK_RESPONSE_ACCEPT, nullptr);
    const auto take_answer = +[](GtkWidget* question, int response, Parts* parts) {
        gtk_widget_destroy(question);
        if (response == GTK_RESPONSE_ACCEPT)
            parts->handlers.on_close_wanted();
    };
    g_signal_connect(question, "response", G_CALLBACK(take_answer), this);
    gtk_widget_show(question);
}

void Window::Parts::leave_page() const
{
    const auto quit = [](GObject*, GAsyncResult*, gpointer) { gtk_main_quit(); };
    webkit_web_view_call_async_javascript_function(view, LEAVE_PAGE, -1, nullptr, nullptr, nullptr, nullptr,
                                                   quit, nullptr);
    const auto give_up = [](gpointer) -> gboolean {
        gtk_main_quit();
        return G_SOURCE_REMOVE;
    };
    g_timeout_add_seconds(LONGEST_LEAVING_S, give_up, nullptr);
}

gboolean Window::Parts::receive(WebKitUserContentManager*, JSCValue* message, WebKitScriptMessageReply* reply,
                                Parts* parts)
{
    parts->page_works = true;
    JSCContext* context = jsc_value_get_context(message);
    g_object_ref(context);
    webkit_script_message_reply_ref(reply);
    g_autofree char* request = jsc_value_to_string(message);
    parts->handlers.on_request(request, [context, reply](const std::string& json) {
        on_main_thread([context, reply, text = in_ascii(json)] {
            g_autoptr(JSCValue) value = jsc_value_new_string(context, text.c_str());
            webkit_script_message_reply_return_value(reply, value);
            webkit_script_message_reply_unref(reply);
            g_object_unref(context);
        });
    });
    return TRUE;
}

// The page knows the keys, and remembers how large it is shown.
gboolean Window::Parts::enlarge(WebKitUserContentManager*, JSCValue* times, WebKitScriptMessageReply* reply,
                                Parts* parts)
{
    webkit_web_view_set_zoom_level(parts->view, std::clamp(jsc_value_to_double(times), 0.5, 3.0));
    g_autoptr(JSCValue) done = jsc_value_new_undefined(jsc_value_get_context(times));
    webkit_script_message_reply_return_value(reply, done);
    return TRUE;
}

// Orca reads a notification aloud when it begins to show, and nothing that a page says in the engine.
gboolean Window::Parts::say(WebKitUserContentManager*, JSCValue* text, WebKitScriptMessageReply* reply,
                            Parts* parts)
{
    g_autofree char* message = jsc_value_to_string(text);
    gtk_label_set_text(GTK_LABEL(parts->spoken), message);
    atk_object_notify_state_change(gtk_widget_get_accessible(parts->spoken), ATK_STATE_SHOWING, TRUE);
    g_autoptr(JSCValue) done = jsc_value_new_undefined(jsc_value_get_context(text));
    webkit_script_message_reply_return_value(reply, done);
    return TRUE;
}

// Without its page the window would show nothing, and a recording could not be stopped. A page that fails
// before it works would only fail again.
void Window::Parts::restart_page(WebKitWebView* view, WebKitWebProcessTerminationReason reason, Parts* parts)
{
    spdlog::error("la interfaz ha dejado de funcionar (motivo {})", static_cast<int>(reason));
    parts->asked_at = 0;
    if (std::exchange(parts->page_works, false))
        webkit_web_view_load_uri(view, PAGE_ADDRESS);
}

// The engine notices by itself only what keys wait for, and not always.
gboolean Window::Parts::ping(gpointer data)
{
    constexpr gint64 LONGEST_WAIT = 9 * G_USEC_PER_SEC;
    auto& parts = *static_cast<Parts*>(data);
    const gint64 now = g_get_monotonic_time();
    if (!parts.page_works) {
        parts.asked_at = 0;
    } else if (parts.asked_at == 0) {
        parts.asked_at = now;
        webkit_web_view_call_async_javascript_function(parts.view, "", -1, nullptr, nullptr, nullptr, nullptr,
                                                       note_answer, &parts);
    } else if (now - parts.asked_at > LONGEST_WAIT && now > parts.patient_until) {
        parts.ask_for_patience();
    }
    return G_SOURCE_CONTINUE;
}

void Window::Parts::note_answer(GObject*, GAsyncResult*, gpointer data)
{
    auto& parts = *static_cast<Parts*>(data);
    parts.asked_at = 0;
    if (parts.patience_question)
        gtk_dialog_response(GTK_DIALOG(parts.patience_question), GTK_RESPONSE_CANCEL);
    // Whoever had patience this time is asked again the next.
    parts.patient_until = 0;
}

void Window::Parts::ask_for_patience()
{
    if (patience_question)
        return;
    spdlog::error("la interfaz no responde");
    patience_question = gtk_message_dialog_new(window, GTK_DIALOG_MODAL, GTK_MESSAGE_WARNING,
                                               GTK_BUTTONS_NONE, "Vellamor no responde.");
    gtk_message_dialog_format_secondary_text(
        GTK_MESSAGE_DIALOG(patience_question),
        "Puedes esperar un poco más o abrir de nuevo la ventana. Lo guardado sigue en su sitio y una "
        "grabación en marcha continúa; solo se perdería lo último que hayas escrito.");
    gtk_dialog_add_buttons(GTK_DIALOG(patience_question), "_Esperar", GTK_RESPONSE_CANCEL, "_Abrir de nuevo",
                           GTK_RESPONSE_ACCEPT, nullptr);
    const auto take_answer = +[](GtkWidget* question, int response, Parts* parts) {
        gtk_widget_destroy(question);
        parts->patience_question = nullptr;
        constexpr gint64 BETWEEN_QUESTIONS = 30 * G_USEC_PER_SEC;
        if (response != GTK_RESPONSE_ACCEPT) {
            parts->patient_until = g_get_monotonic_time() + BETWEEN_QUESTIONS;
            return;
        }
        parts->page_works = true;
        webkit_web_view_terminate_web_process(parts->view);
    };
    g_signal_connect(patience_question, "response", G_CALLBACK(take_answer), this);
    gtk_widget_show(patience_question);
}

Window::Window() : parts(std::make_unique<Parts>()) {}

Window::~Window() = default;

void Window::run(Handlers handlers)
{
    parts->handlers = std::move(handlers);
    for (auto& [request, answer] : std::exchange(parts->early_requests, {}))
        parts->handlers.on_request(std::move(request), std::move(answer));
    if (parts->is_close_wanted)
        parts->handlers.on_close_wanted();
    gtk_widget_show_all(GTK_WIDGET(parts->window));
    gtk_main();
    gtk_widget_hide(GTK_WIDGET(parts->window));
    gdk_display_flush(gdk_display_get_default());
}

void Window::close()
{
    on_main_thread([this] { parts->leave_page(); });
}

void Window::send_event(std::string event)
{
    on_main_thread([this, event = std::move(event)] {
        g_autoptr(GVariant) arguments =
            g_variant_ref_sink(g_variant_new_parsed("{'event': <%s>}", event.c_str()));
        webkit_web_view_call_async_javascript_function(parts->view, DELIVER_EVENT, -1, arguments, nullptr,
                                                       nullptr, nullptr, nullptr, nullptr);
    });
}

void Window::copy(std::string text)
{
    on_main_thread([text = std::move(text)] {
        GtkClipboard* const clipboard = gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
        gtk_clipboard_set_text(clipboard, text.data(), static_cast<int>(text.size()));
        // It stays there when the program ends.
        gtk_clipboard_set_can_store(clipboard, nullptr, 0);
    });
}

std::optional<std::filesystem::path> Window::choose(const app::FileChoice& choice)
{
    auto* answer = new std::promise<Chosen>;
    std::future<Chosen> chosen = answer->get_future();
    on_main_thread([this, choice, answer] { show_chooser(parts->window, choice, answer); });
    return chosen.get();
}

void Window::show(std::string leave)
{
    on_main_thread([this, leave = std::move(leave)] {
        if (!leave.empty())
            gtk_window_set_startup_id(parts->window, leave.c_str());
        gtk_window_present(parts->window);
    });
}

bool show_in_folder(const std::filesystem::path& file)
{
    // This marks the file among its neighbours, but not every desktop knows it.
    constexpr const char* FILE_MANAGER = "org.freedesktop.FileManager1";
    constexpr int PATIENCE_MS = 5000;
    if (g_autoptr(GDBusConnection) desktop = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr)) {
        g_autofree char* address = g_filename_to_uri(file.c_str(), nullptr, nullptr);
        const char* files[] = {address, nullptr};
        g_autoptr(GVariant) answer =
            g_dbus_connection_call_sync(desktop, FILE_MANAGER, "/org/freedesktop/FileManager1", FILE_MANAGER,
                                        "ShowItems", g_variant_new("(^ass)", files, ""), nullptr,
                                        G_DBUS_CALL_FLAGS_NONE, PATIENCE_MS, nullptr, nullptr);
        if (answer)
            return true;
    }
    g_autofree char* folder = g_filename_to_uri(file.parent_path().c_str(), nullptr, nullptr);
    return g_app_info_launch_default_for_uri(folder, nullptr, nullptr);
}

void show_failure(const AppError& cause)
{
    if (!gtk_init_check(nullptr, nullptr))
        return;
    GtkWidget* dialog = gtk_message_dialog_new(nullptr, GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR, GTK_BUTTONS_NONE,
                                               "Vellamor no ha podido arrancar.");
    std::string reason = cause.message;
    for (const auto& more : {cause.recovery, cause.detail})
        if (more && !more->empty())
            reason += "\n\n" + *more;
    gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(dialog), "%s", reason.c_str());
    gtk_dialog_add_button(GTK_DIALOG(dialog), "_Cerrar", GTK_RESPONSE_CLOSE);
    gtk_window_set_title(GTK_WINDOW(dialog), "Vellamor");
    gtk_dialog_run(GTK_DIALOG(dialog));
    gtk_widget_destroy(dialog);
}

}
