// A window with nothing around its page: the yardstick of the measurements, or the page at an address in the
// browser engine that users have.
#include <webkit2/webkit2.h>

#include <filesystem>

int main(int count, char** arguments)
{
    gtk_init(&count, &arguments);
    GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    g_autoptr(WebKitWebsitePolicies) policies =
        webkit_website_policies_new_with_policies("autoplay", WEBKIT_AUTOPLAY_ALLOW, nullptr);
    auto* view =
        static_cast<GtkWidget*>(g_object_new(WEBKIT_TYPE_WEB_VIEW, "website-policies", policies, nullptr));
    gtk_window_set_default_size(GTK_WINDOW(window), 1440, 900);
    gtk_container_add(GTK_CONTAINER(window), view);
    g_signal_connect(window, "destroy", gtk_main_quit, nullptr);
    // As the program does.
    if (count > 1 && !std::filesystem::exists("/dev/dri"))
        webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(WEBKIT_WEB_VIEW(view)),
                                                         WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    if (count > 1)
        webkit_web_view_load_uri(WEBKIT_WEB_VIEW(view), arguments[1]);
    else
        webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "", nullptr);
    gtk_widget_show_all(window);
    gtk_main();
}
