import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";
import type { License } from "./src/views/ajustes/Licenses";

const root = join(import.meta.dirname, "..");
const read = (...path: string[]) => readFileSync(join(...path), "utf8");

// What CMake makes part of the programs, beside the page's own packages.
const fonts = ["mono", "sans", "serif"].map((family) =>
    join(root, "node_modules/@expo-google-fonts", `ibm-plex-${family}`),
);
const whisper = join(root, "node_modules/nodejs-whisper/cpp/whisper.cpp");

// Of packages.txt: what is linked, and what the program starts or plays with while it runs.
const isLibrary = (name: string) => name.startsWith("lib") && name !== "libgtest-dev";
// These come with the others and with the compiler.
const implied = ["libc6", "libglib2.0-dev", "libsoup-3.0-dev", "libstdc++6"];
const isFont = (name: string) => name.startsWith("fonts-");
const isTool = (name: string) => /^(ffmpeg|gstreamer|hunspell|poppler|tesseract)/.test(name);

const describe = (folder: string) => JSON.parse(read(folder, "package.json"));

// Some packages hold others that they depend on, but for those that they replace in a browser.
function addWithDependencies(folder: string, folders: Set<string>) {
    if (folders.has(folder)) return;
    folders.add(folder);
    const { dependencies = {}, browser } = describe(folder);
    for (const name of Object.keys(dependencies)) {
        if (typeof browser === "object" && name in browser) continue;
        const places = [join(folder, "node_modules", name), join(root, "node_modules", name)];
        const place = places.find((path) => existsSync(path));
        if (place && !name.startsWith("@types/")) addWithDependencies(place, folders);
    }
}

// These come without the text of their license, which is that of another package by the same author.
const borrowed: Record<string, string> = { "@pdf-lib/fontkit": "pdf-lib" };

// Whose package says no more than where the text is.
const named: Record<string, string> = { "dejavu-fonts-ttf": "Bitstream Vera" };

function npmLicense(folder: string): License {
    const { name, version, license: written } = describe(folder);
    const license = named[name] ?? written;
    const source = borrowed[name] ? join(root, "node_modules", borrowed[name]) : folder;
    const texts = readdirSync(source).filter((file) => /^(licen[cs]e|notice)/i.test(file));
    if (texts.length === 0) throw new Error(`${name} comes without the text of its license`);
    const text = texts.map((file) => read(source, file)).join("\n\n");
    return { kind: /OFL|Vera/.test(license) ? "font" : "library", name, version, license, text };
}

function whisperLicense(): License {
    const version =
        /project\("whisper.cpp" VERSION ([\d.]+)/.exec(read(whisper, "CMakeLists.txt"))?.[1] ?? "";
    return { kind: "library", name: "whisper.cpp", version, license: "MIT", text: read(whisper, "LICENSE") };
}

// The list by which technical terms are told from words that everybody knows.
const spokenWords = (): License => ({
    kind: "library",
    name: "OpenSubtitles (OPUS): palabras más frecuentes",
    version: "2024",
    license: "ODC-BY y MIT",
    text: read(root, "src/domain/spanish/familiar/spoken.license"),
});

// Debian's form lists every file of the source; who holds the rights and under which terms is told once for all.
function withoutFileLists(copyright: string) {
    if (!/^Format:/m.test(copyright)) return copyright;
    const parts = copyright.split(/\n\s*\n/).map((part) =>
        part
            .split(/\n(?=\S)/)
            .filter((field) => /^(Copyright|License):/.test(field))
            .join("\n")
            .replace(/^ \.$/gm, ""),
    );
    return [...new Set(parts)].filter(Boolean).join("\n\n");
}

// The texts that many licenses share, which a copyright file only names.
const shared = "/usr/share/common-licenses";
function sharedTexts(copyright: string) {
    return readdirSync(shared)
        .filter((name) => new RegExp(`common-licenses/${name}(?![\\w-]|\\.\\d)`).test(copyright))
        .map((name) => `${name}\n\n${read(shared, name)}`);
}

function debianLicenses(): License[] {
    const names = read(root, "packages.txt")
        .split("\n")
        .filter((name) => isLibrary(name) || isFont(name) || isTool(name))
        .concat(implied);
    // Says nothing of a tool that was there without a package: that one doesn't come with the program.
    const fields = ["Package", "source:Package", "source:Upstream-Version"].map((field) => `$\{${field}}`);
    const known = spawnSync("dpkg-query", ["-W", `-f=${fields.join(" ")}\\n`, ...names], {
        encoding: "utf8",
    }).stdout;
    const sources = new Map(
        known
            .trim()
            .split("\n")
            .map((line) => line.split(" "))
            .map(([name, source, version]) => [source, { name, version }]),
    );
    return [...sources].map(([source, { name, version }]) => {
        const copyright = read("/usr/share/doc", name, "copyright");
        return {
            kind: isFont(name) ? "font" : isTool(name) ? "tool" : "library",
            name: /^Upstream-Name: *(.+)/m.exec(copyright)?.[1] ?? source,
            // Debian marks what it left out of the source: "1.10.0+ds".
            version: version.replace(/\+.*/, ""),
            license: /^Files: *\*\n(?:.*\n)*?License: *(.+)/m.exec(copyright)?.[1] ?? "",
            text: [withoutFileLists(copyright), ...sharedTexts(copyright)].join("\n\n\n"),
        };
    });
}

// Collects the licenses of everything that comes with the program in one file, which the settings read.
export const licenses: Plugin = {
    name: "licenses",
    apply: "build",
    generateBundle() {
        const folders = new Set<string>();
        for (const module of [...this.getModuleIds(), ...fonts]) {
            const folder = /^(.*\/node_modules\/(?:@[^/]+\/)?[^/]+)/.exec(module)?.[1];
            if (folder) addWithDependencies(folder, folders);
        }
        const all = [...[...folders].map(npmLicense), whisperLicense(), spokenWords(), ...debianLicenses()];
        all.sort((first, second) => first.name.localeCompare(second.name));
        this.emitFile({
            type: "asset",
            fileName: "licencias.js",
            source: `export default ${JSON.stringify(all)}`,
        });
    },
};
