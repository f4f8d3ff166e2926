import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import "@fontsource/ibm-plex-sans/400.css";
import "@fontsource/ibm-plex-sans/500.css";
import "@fontsource/ibm-plex-sans/600.css";
import "@fontsource/ibm-plex-mono/400.css";
import "@fontsource/ibm-plex-mono/500.css";
import "./kit/tokens.css";
import "./kit/base.css";
import "./kit/layout.css";
import { App } from "./App";
import { boot } from "./shell/boot";
import { preloadView } from "./shell/Views";

void boot();
preloadView(window.location.pathname);
// Fonts load when something is to be painted with them, which then shows in another font first.
for (const weight of [400, 500, 600]) void document.fonts.load(`${weight} 1em "IBM Plex Sans"`);

const root = document.getElementById("root");
if (root)
    createRoot(root).render(
        <StrictMode>
            <App />
        </StrictMode>,
    );
