// Writes a small complete model for the speech program, since the real ones weigh hundreds of megabytes:
//
//     node tests/speech_models.mjs speech FILE [STATE HEADS LAYERS]
//     node tests/speech_models.mjs tiny FILE
//     node tests/speech_models.mjs voice FILE
//
// A tiny one is a speech model of the size at which the program takes it for an installed "whisper-tiny".
// The speech model says "Hola, señora." in each half minute, whatever it hears. The voice model finds speech
// wherever the sound is loud. Both go through every layer of the recognition library.
import { closeSync, openSync, statSync, writeSync } from "node:fs";

class ModelFile {
    constructor(path) {
        this.file = openSync(path, "w");
        this.integers(0x67676d6c);
    }

    close() {
        closeSync(this.file);
    }

    integers(...values) {
        this.bytes(Int32Array.from(values));
    }

    text(text) {
        this.integers(text.length);
        this.bytes(text);
    }

    bytes(values) {
        const bytes = new Uint8Array(values.buffer, values.byteOffset, values.byteLength);
        for (let at = 0; at < bytes.length; ) at += writeSync(this.file, bytes, at);
    }

    // The first size runs fastest. `fill` is given a function that sets the weight at a place; the others stay 0.
    half(name, sizes, fill) {
        this.tensor(name, sizes, { type: 1, Numbers: Uint16Array, convert: toHalf }, fill);
    }

    single(name, sizes, fill) {
        this.tensor(name, sizes, { type: 0, Numbers: Float32Array, convert: (value) => value }, fill);
    }

    tensor(name, sizes, { type, Numbers, convert }, fill) {
        const values = new Numbers(sizes.reduce((product, size) => product * size));
        fill?.((value, ...place) => {
            values[place.reduceRight((index, at, dimension) => index * sizes[dimension] + at, 0)] =
                convert(value);
        });
        this.integers(sizes.length, name.length, type, ...sizes);
        this.bytes(Buffer.from(name));
        this.bytes(values);
    }
}

// The 16 bits of a half-precision number, cut off and not rounded.
function toHalf(value) {
    const [bits] = new Uint32Array(Float32Array.of(value).buffer);
    const exponent = ((bits >> 23) & 255) - 112;
    return exponent > 0 ? ((bits >> 16) & 0x8000) | (exponent << 10) | ((bits >> 13) & 1023) : 0;
}

function all(value, size) {
    return (set) => {
        for (let index = 0; index < size; ++index) set(value, index);
    };
}

const VOCABULARY_SIZE = 51865;
const END_OF_TEXT = 50257;
const START = 50258;
const SPANISH = 50262;
const TRANSCRIBE = 50359;
const AT_ZERO = 50364;
const AT_TWO_SECONDS = AT_ZERO + 100;

// Their places are their numbers. The "ñ" is cut in two, as large vocabularies cut rare characters.
const PIECES = [" Hola", ",", " se", [0xc3], [0xb1], "ora", "."].map((text) => Buffer.from(text));

// The decoder answers each of these with the next: the start with the language, the task with the sentence.
const CHAINS = [
    [START, SPANISH],
    [TRANSCRIBE, AT_ZERO, ...PIECES.keys(), AT_TWO_SECONDS, END_OF_TEXT],
];

// The filler is the length of one more text, which is never said.
function writeSpeechModel(path, state = 64, heads = 1, layers = 4, filler = 0) {
    const positions = 1500;
    const textLength = 448;
    const bands = 80;
    const frequencies = 201;
    const file = new ModelFile(path);
    file.integers(
        VOCABULARY_SIZE,
        positions,
        state,
        heads,
        layers,
        textLength,
        state,
        heads,
        layers,
        bands,
        1,
    );
    file.integers(bands, frequencies);
    file.bytes(new Float32Array(bands * frequencies).fill(0.01));
    // The library looks the lone space up by its text.
    file.integers(PIECES.length + 2);
    for (const text of [...PIECES, Buffer.from(" "), Buffer.alloc(filler, "_")]) file.text(text);

    const norm = (name, scale = 1) => {
        file.single(`${name}.weight`, [state], all(scale, state));
        file.single(`${name}.bias`, [state]);
    };
    const attention = (name) => {
        norm(`${name}_ln`);
        for (const part of ["query", "key", "value", "out"]) {
            file.half(`${name}.${part}.weight`, [state, state]);
            if (part !== "key") file.single(`${name}.${part}.bias`, [state]);
        }
    };
    // Each link adds the second dimension to a state that holds the first.
    const feedForward = (name, links = []) => {
        norm(`${name}_ln`);
        file.half(`${name}.0.weight`, [state, 4 * state], (set) => {
            for (const [index, [from]] of links.entries()) set(1, from, index);
        });
        file.single(`${name}.0.bias`, [4 * state], all(-4, links.length));
        file.half(`${name}.2.weight`, [4 * state, state], (set) => {
            for (const [index, [, to]] of links.entries()) set(4, index, to);
        });
        file.single(`${name}.2.bias`, [state]);
    };

    file.single("encoder.positional_embedding", [state, positions]);
    file.half("encoder.conv1.weight", [3, bands, state], (set) => set(1, 1, 0, 0));
    file.single("encoder.conv1.bias", [1, state]);
    file.half("encoder.conv2.weight", [3, state, state], (set) => set(1, 1, 0, 0));
    file.single("encoder.conv2.bias", [1, state]);
    norm("encoder.ln_post");
    for (let layer = 0; layer < layers; ++layer) {
        attention(`encoder.blocks.${layer}.attn`);
        feedForward(`encoder.blocks.${layer}.mlp`);
    }

    // Every token of the chains has a dimension of its own.
    const tokens = CHAINS.flat();
    const links = CHAINS.flatMap((chain) =>
        chain.slice(1).map((token, index) => [tokens.indexOf(chain[index]), tokens.indexOf(token)]),
    );
    file.single("decoder.positional_embedding", [state, textLength]);
    file.half("decoder.token_embedding.weight", [state, VOCABULARY_SIZE], (set) => {
        for (const [dimension, token] of tokens.entries()) set(1, dimension, token);
    });
    // Leaves the decoder a little short of certainty.
    norm("decoder.ln", 14 / Math.sqrt(state));
    for (let layer = 0; layer < layers; ++layer) {
        attention(`decoder.blocks.${layer}.attn`);
        attention(`decoder.blocks.${layer}.cross_attn`);
        feedForward(`decoder.blocks.${layer}.mlp`, layer === 0 ? links : []);
    }
    file.close();
}

function writeVoiceModel(path) {
    const file = new ModelFile(path);
    file.text(Buffer.from("silero-16k"));
    file.integers(5, 1, 2, 512, 64);
    const channels = [129, 128, 64, 64, 128];
    const hidden = 128;
    file.integers(4);
    for (let layer = 0; layer < 4; ++layer) file.integers(channels[layer], channels[layer + 1], 3);
    file.integers(hidden, hidden, hidden, 1);

    file.half("_model.stft.forward_basis_buffer", [256, 1, 258], (set) => {
        for (let frequency = 0; frequency < 129; ++frequency) {
            for (let sample = 0; sample < 256; ++sample) {
                const angle = (2 * Math.PI * frequency * sample) / 256;
                set(Math.cos(angle), sample, 0, frequency);
                set(Math.sin(angle), sample, 0, frequency + 129);
            }
        }
    });
    for (let layer = 0; layer < 4; ++layer) {
        // The first layer adds up all frequencies, the others hand the sum on.
        const sources = layer === 0 ? channels[0] : 1;
        const name = `_model.encoder.${layer}.reparam_conv`;
        file.half(`${name}.weight`, [3, channels[layer], channels[layer + 1]], (set) => {
            for (let source = 0; source < sources; ++source) set(1, 1, source, 0);
        });
        file.single(`${name}.bias`, [channels[layer + 1]]);
    }

    // Four gates: in, forget, cell and out. The cell takes the sum; nothing is remembered.
    file.single("_model.decoder.rnn.weight_ih", [hidden, 4 * hidden], (set) => set(0.01, 0, 2 * hidden));
    file.single("_model.decoder.rnn.bias_ih", [4 * hidden], (set) => {
        set(20, 0);
        set(-20, hidden);
        set(20, 3 * hidden);
    });
    file.single("_model.decoder.rnn.weight_hh", [hidden, 4 * hidden]);
    file.single("_model.decoder.rnn.bias_hh", [4 * hidden]);
    file.half("_model.decoder.decoder.2.weight", [hidden], (set) => set(20, 0));
    file.single("_model.decoder.decoder.2.bias", [1], (set) => set(-5, 0));
    file.close();
}

const [kind, path, ...sizes] = process.argv.slice(2);
if (kind === "voice") writeVoiceModel(path);
else writeSpeechModel(path, ...sizes.map(Number));
if (kind === "tiny") writeSpeechModel(path, 64, 1, 4, 77_691_713 - statSync(path).size);
