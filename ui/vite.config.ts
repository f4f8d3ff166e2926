import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { licenses } from "./licenses.ts";

// Every browser that the page meets reads WOFF2; the second copy of each font would only make the program larger.
const onlyWoff2: Plugin = {
    name: "only-woff2",
    enforce: "pre",
    transform: {
        filter: { id: /@fontsource.*\.css$/ },
        handler: (css) => css.replace(/, url\([^)]*\.woff\) format\('woff'\)/g, ""),
    },
};

// `./dev page` shows changes to the page at once. Its backend is a running vellamor-dev, named by the same two
// variables that it was started with.
const { VELLAMOR_DEV_PORT: port, VELLAMOR_DEV_TOKEN: token = "" } = process.env;
const routes = ["/rpc", "/events", "/media", "/preview", "/licencias.js"];
const backend = { target: `http://127.0.0.1:${port}`, changeOrigin: true };

const developmentToken: Plugin = {
    name: "development-token",
    apply: "serve",
    transformIndexHtml: (html) => html.replace('name="vellamor-token" content="', `$&${token}`),
};

export default defineConfig({
    plugins: [react(), onlyWoff2, developmentToken, licenses],
    server: { proxy: port ? Object.fromEntries(routes.map((route) => [route, backend])) : {} },
    build: {
        outDir: process.env.PAGE_DIR,
        emptyOutDir: true,
        target: "es2022",
        // The page is read from the program itself, so that the size of its parts costs nothing.
        chunkSizeWarningLimit: 5_000,
    },
});
