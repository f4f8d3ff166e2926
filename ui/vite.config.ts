import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

export default defineConfig({
    plugins: [react()],
    build: { outDir: process.env.PAGE_DIR, emptyOutDir: true, target: "es2022" },
});
