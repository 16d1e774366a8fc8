/*
 * Supplies one JavaScript text that puts new functions in place of the language's own, so that a
 * result beyond 50 million letters or items ends in an error. Where the size follows from the
 * receiver and the arguments, as for repeat and concat, it is reckoned before the engine's own
 * function is called. Where it doesn't, as for join, replace and stringify, the sizes of the
 * pieces are added up while they are made, and the work is given up once the sum is too large. The
 * wrappers hold the engine's own functions in local constants and pass the call on to them.
 */
#include "modules/vynapi/script_limits.h"

namespace script {

// The text has static storage, so callers free nothing. It changes the global objects of the
// engine that evaluates it; a second run there would take the wrappers for the originals and wrap
// them again. Function("return this") fetches the global object, because a plain call in strict
// code has no this. As an example, "ab".repeat(30e6) is reckoned as 2 * 30e6 = 60e6 and refused
// before any letter is made. split asks for 5,000,001 parts at most, one above MostParts, so that
// too many can be told from just enough; limited(Infinity) then raises the usual error.
const char *scriptLimits()
{
    // In join, 25 letters for a part that isn't a string only choose the way: ten million digits
    // are guessed at 260e6, so they are counted, come to 20e6 with commas plus 10e6, and pass. In
    // replace, a "$" may bring in the whole text at each find, hence the factor text.length: 1,000
    // letters and 10 of words give 10e6 and go straight to the engine, 10,000 letters give 1e9 and
    // are counted. In stringify, open holds the members still to come on each level; its length is
    // the depth, limited to 1000.
    return R"JS((function () {
    "use strict";
    const all = Function("return this")();
    const Most = 50e6, MostParts = 5e6; // letters and items; texts and objects, which take much more
    const limited = size => {
        if (size > Most)
            throw new Error("this needs more memory than scripts may take");
        return size;
    };
    const put = (type, name, value) => Object.defineProperty(type, name, { value: value, writable: true, configurable: true });
    const limit = (type, names, sizeOf) => {
        for (const name of names) {
            const own = type[name];
            put(type, name, function (...given) {
                limited(sizeOf(this, given));
                return own.apply(this, given);
            });
        }
    };
    const lengthOf = what => what ? what.length : 0;
    // An empty list may be said to have billions of items, and is gone through all the same.
    for (const name of ["copyWithin", "entries", "every", "fill", "filter", "find", "findIndex", "includes", "indexOf", "keys", "lastIndexOf", "map",
        "reduce", "reduceRight", "reverse", "shift", "slice", "some", "sort", "splice", "unshift", "values", Symbol.iterator]) {
        const own = Array.prototype[name];
        put(Array.prototype, name, function () {
            if (this && this.length > Most)
                limited(this.length);
            return own.apply(this, arguments);
        });
    }
    limit(Array.prototype, ["concat"], (list, given) => given.reduce((sum, part) => sum + (Array.isArray(part) ? part.length : 1), lengthOf(list)));
    limit(String.prototype, ["concat"], (text, given) => given.reduce((sum, part) => sum + String(part).length, lengthOf(text)));
    limit(String.prototype, ["repeat"], (text, given) => lengthOf(text) * given[0]);
    limit(String.prototype, ["padStart", "padEnd"], (text, given) => given[0]);
    limit(all, ["encodeURI", "encodeURIComponent", "escape"], (self, given) => lengthOf(given[0]));
    limit(JSON, ["parse"], (self, given) => lengthOf(given[0]));
    for (const name of ["ArrayBuffer", "Int8Array", "Uint8Array", "Uint8ClampedArray", "Int16Array", "Uint16Array", "Int32Array", "Uint32Array",
        "Float32Array", "Float64Array"]) {
        const type = new Proxy(all[name], {
            construct: (own, given) => {
                limited(typeof given[0] === "number" ? given[0] : lengthOf(given[0]));
                return Reflect.construct(own, given);
            },
            get: (own, member) => typeof own[member] === "function" ? own[member].bind(own) : own[member]
        });
        put(all, name, type);
        put(type.prototype, "constructor", type);
    }

    // Of these nobody knows before how much will come out.
    const join = Array.prototype.join, around = [];
    put(Array.prototype, "join", function (by) {
        const count = lengthOf(this);
        let letters = count * (by === undefined ? 1 : String(by).length), isPlain = count <= Most;
        for (let i = 0; i < count && isPlain; ++i) {
            const part = this[i];
            letters += typeof part === "string" ? part.length : 25;
            isPlain = part === null || (typeof part !== "object" && typeof part !== "function");
        }
        if (isPlain && letters <= Most)
            return join.call(this, by);
        if (around.includes(this)) // it is in itself
            return "";
        around.push(this);
        try {
            const parts = [], between = by === undefined ? "," : String(by);
            let size = limited(lengthOf(this) * (1 + between.length));
            for (let i = 0; i < this.length; ++i) {
                const part = this[i] === null || this[i] === undefined ? "" : String(this[i]);
                limited(size += part.length);
                parts.push(part);
            }
            return join.call(parts, between);
        } finally {
            around.pop();
        }
    });
    put(Array.prototype, "toLocaleString", function () {
        return this.map(part => part === null || part === undefined ? "" : part.toLocaleString()).join();
    });
    put(String, "raw", (text, ...values) => Array.from(text.raw, (part, i) => part + (i + 1 < text.raw.length && i < values.length ? values[i] : "")).join(""));
    const split = String.prototype.split;
    put(String.prototype, "split", function (by, most) {
        const parts = split.call(this, by, Math.min(most === undefined ? Infinity : most >>> 0, MostParts + 1));
        limited(parts.length > MostParts ? Infinity : 0);
        return parts;
    });
    const replace = String.prototype.replace;
    const replaced = (text, what, make) => {
        let size = text.length;
        return replace.call(text, what, (...found) => {
            const part = String(make(...found));
            limited(size += part.length);
            return part;
        });
    };
    // What "$1, $2" stands for where that was found.
    const filled = (words, found) => replaced(words, /\$(?:([$&`'])|(\d\d?))/g, (sign, kind, number) => {
        const text = found[found.length - 1], at = found[found.length - 2], groups = found.length - 3;
        const digits = !number ? 0 : number > 0 && number <= groups ? number.length : number[0] > 0 && number[0] <= groups ? 1 : 0;
        return digits ? (found[Number(number.slice(0, digits))] || "") + number.slice(digits)
            : kind === "$" ? "$" : kind === "&" ? found[0] : kind === "`" ? text.slice(0, at) : kind === "'" ? text.slice(at + found[0].length) : sign;
    });
    put(String.prototype, "replace", function (what, by) {
        const text = String(this), words = typeof by === "function" ? null : String(by);
        if (words !== null && text.length * words.length * (words.includes("$") ? text.length : 1) < Most)
            return replace.call(text, what, words);
        return replaced(text, what, words === null ? by : (...found) => filled(words, found));
    });
    const match = RegExp.prototype[Symbol.match];
    put(RegExp.prototype, Symbol.match, function (text) {
        if (!this.global || String(text).length < MostParts)
            return match.call(this, text);
        const parts = [];
        replaced(String(text), this, part => {
            limited(parts.push(part) > MostParts ? Infinity : 0);
            return "";
        });
        return parts.length ? parts : null;
    });
    put(RegExp.prototype, Symbol.replace, function (text, by) { return String(text).replace(this, by); });
    put(RegExp.prototype, Symbol.split, function (text, most) { return String(text).split(this, most); });
    const stringify = JSON.stringify;
    put(JSON, "stringify", (value, chosen, gap) => {
        const MostLevels = 1000, open = []; // how much of each level is still to come
        let size = 0, isTooLarge = false;
        const text = stringify(value, function (key, given) {
            const part = typeof chosen === "function" ? chosen.call(this, key, given) : given;
            while (open[open.length - 1] === 0)
                open.pop();
            if (open.length)
                --open[open.length - 1];
            size += 10 + (gap ? 10 * open.length : 0) + key.length + (typeof part === "string" || Array.isArray(part) ? part.length : 0);
            isTooLarge = isTooLarge || size > Most || open.length > MostLevels;
            if (isTooLarge)
                return undefined; // the engine would go on after an error
            if (part && typeof part === "object")
                open.push(Array.isArray(part) ? part.length : Object.keys(part).length);
            return part;
        }, gap);
        limited(isTooLarge ? Infinity : 0);
        return text;
    });
})())JS";
}

}
