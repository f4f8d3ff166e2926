// What a window with an empty page takes on this machine, for the measurements.
#include <webkit2/webkit2.h>

int main(int count, char** arguments)
{
    gtk_init(&count, &arguments);
    GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget* view = webkit_web_view_new();
    gtk_window_set_default_size(GTK_WINDOW(window), 1440, 900);
    gtk_container_add(GTK_CONTAINER(window), view);
    g_signal_connect(window, "destroy", gtk_main_quit, nullptr);
    webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "", nullptr);
    gtk_widget_show_all(window);
    gtk_main();
}
