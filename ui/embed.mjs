// Makes the built page part of the programs: node embed.mjs PAGE_FOLDER TABLE.cpp
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { brotliCompressSync, constants } from "node:zlib";

const [folder, table] = process.argv.slice(2).map((path) => resolve(path));
const packed = join(dirname(table), "page-packed");
mkdirSync(packed, { recursive: true });

const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length))
    .sort();

const symbols = files.map((path, index) => {
    const contents = readFileSync(join(folder, path));
    // Fonts are brotli inside already.
    const plain = path.endsWith(".woff2");
    const options = { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } };
    const target = join(packed, `${index}`);
    writeFileSync(target, plain ? contents : brotliCompressSync(contents, options));
    const name = `page_file_${index}`;
    return {
        code: `asm(".section .rodata\\n${name}: .incbin \\"${target}\\"\\n${name}_end: .byte 0\\n.text");
extern "C" const char ${name}[], ${name}_end[];`,
        entry: `    {"${path}", {${name}, ${name}_end}, ${!plain}},`,
    };
});

writeFileSync(
    table,
    `#include "page/page.h"

${symbols.map((symbol) => symbol.code).join("\n")}

static const vellamor::page::PackedFile table[] = {
${symbols.map((symbol) => symbol.entry).join("\n")}
};

std::span<const vellamor::page::PackedFile> vellamor::page::packed_files() { return table; }
`,
);
