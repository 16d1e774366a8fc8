#!/usr/bin/env python3
"""Makes the tables by which scripts reach the automation interfaces: apitables.py ROOT OUTPUT

One .cpp for each description, with a row and a small function for each member, and constants.cpp with all
enumerations; members.js lists the same members for a test that tries them all. The grammar of the descriptions stands
in apigen.py.
"""
import json
import pathlib
import re
import sys

from apigen import MARK, PLAIN, Enumeration, Fault, Generator, Interface, split_name

# Type of the description: letter for the conversion, C++ expression that reads argument N, type of a result.
KINDS = {
    "i16": ("i", "int16_t(call.integer({n}))", "int16_t"), "i32": ("i", "call.integer({n})", "int32_t"),
    "u32": ("i", "uint32_t(call.integer({n}))", "uint32_t"), "i64": ("f", "int64_t(call.real({n}))", "int64_t"),
    "f32": ("f", "float(call.real({n}))", "float"), "f64": ("f", "call.real({n})", "double"),
    "size": ("z", "float(call.real({n}))", "float"),
    "day": ("d", None, "double"),  # only answered
    "bool16": ("b", "VARIANT_BOOL(call.truth({n}) ? VARIANT_TRUE : VARIANT_FALSE)", "VARIANT_BOOL"),
    "bool32": ("b", "BOOL(call.truth({n}) ? -1 : 0)", "BOOL"),
    "str": ("s", "call.text({n})", "BSTR"), "cstr": ("s", "call.text({n})", None),
    "var": ("v", "call.variant({n})", "VARIANT"), "varptr": ("v", "&call.variant({n})", None),
    "array": ("a", "call.array({n})", None), "unknown": ("o", "call.object({n})", "IUnknown *"),
}
# Enumerations that are more than a choice: colours stay as they are where a text is empty.
LETTERS = {"oldapi::ZavTriState": "t", "oldapi::ZavThemeColorIndex": "i"}
GIVE = {"b": "giveTruth", "s": "giveText", "v": "giveVariant", "o": "giveObject", "d": "giveDay", **dict.fromkeys("ietfz", "giveNumber")}


class Tables:
    def __init__(self, root):
        self.made = Generator(root)
        self.members = {}

    def guid(self, full):
        iid = self.made.things[full].iid if full in self.made.things else None
        return f'guidFromText("{iid}")' if iid else f'guidFromName("::{full}")'

    def kind(self, name, space):
        """Letter, reading expression and result type; None for types that scripts can't hold."""
        if name in KINDS:
            return KINDS[name]
        full = self.made.find(name, space)
        if full and isinstance(self.made.things[full], Enumeration):
            return LETTERS.get(full, "e"), f"::{full}(call.integer({{n}}))", f"::{full}"
        if full:
            return "o", f"static_cast<::{full} *>(call.object({{n}}, {self.guid(full)}))", f"::{full} *"
        if name == "IKCoreObject":
            return "o", f"static_cast<::{name} *>(call.object({{n}}, iidOf<::{name}>()))", f"::{name} *"
        return None

    def interface_name(self, kind, space):
        full = self.made.find(kind, space)
        return full if full and isinstance(self.made.things[full], Interface) else ""

    def row(self, thing, script, flags, types, body, names=(), answers=""):
        self.members.setdefault(split_name(thing.name)[1].lstrip("_"), {"base": split_name(thing.base)[1].lstrip("_"), "members": []})[
            "members"].append([script, flags.split(" ")[0], types, list(names)])
        return (f'        {{ "{script}", {flags}, "{types}", "{" ".join(names)}", "{answers}", [](void *object, Call &call) -> HRESULT {{\n'
                f"             auto *self = static_cast<::{thing.name} *>(object);\n"
                + "".join(f"             {line}\n" for line in body) + "         } },")

    def result(self, kind, call, arguments):
        letter, _, holder = kind
        return [f"{holder} result {{}};", f"const HRESULT hr = {call}({', '.join(arguments + ['&result'])});",
                f"return call.{GIVE[letter]}(hr, result);"]

    def rows(self, thing):
        space = split_name(thing.name)[0]
        for word, text, where, _ in thing.members:
            marks = set()
            script = None
            while found := MARK.search(text):
                mark = found[1]
                marks.add(mark.split()[0])
                if mark.startswith("as "):
                    script = mark[3:]
                text = MARK.sub("", text)
            if word == "raw" or "hidden" in marks:
                continue
            is_default = " | Default" if "default" in marks else ""
            if word != "call":
                name, kind = re.fullmatch(r"(\w+)\s*(?:->|:)\s*(\S+)", text).groups()
                answers = self.interface_name(kind, space)
                kind = self.kind(kind, space)
                if not kind:
                    continue
                if word in ("get", "prop") and kind[2]:
                    yield self.row(thing, script or name, "Get" + is_default, "", self.result(kind, f"self->get_{name}", []),
                                   answers=answers)
                if word in ("put", "prop"):
                    yield self.row(thing, script or name, "Put", kind[0],
                                   [f"return self->put_{name}({kind[1].format(n=0)});"])
                continue
            name, arguments, result = re.fullmatch(r"(\w+)\((.*)\)(?:\s*->\s*(\S+))?", text).groups()
            types, names, given, before, after, usable = "", [], [], [], [], True
            for argument in filter(None, (a.strip() for a in arguments.split(","))):
                argument, _, default = (part.strip() for part in argument.partition("="))
                words = argument.split()
                kind = self.kind(words[-2], space)
                if not kind or ("out" in words and not kind[2]):
                    usable = False
                    break
                if "out" in words:
                    before.append(f"{kind[2]} out{len(before)} {{}};")
                    after.append(f"call.giveOut(out{len(after)});" if kind[0] != "b" else f"call.giveOutTruth(out{len(after)});")
                    given.append(f"&out{len(before) - 1}")
                else:
                    given.append(kind[1].format(n=f"{len(types)}, {default}" if default else len(types)))
                    types += "*" if "rest" in words else kind[0].upper() if "opt" in words else kind[0]
                    names.append(words[-1])
            outcome = self.kind(result, space) if result else None
            if not usable or (result and (not outcome or not outcome[2])):
                continue
            flags = ("Get" if "property" in marks else "Method") + is_default
            if outcome:
                body = self.result(outcome, f"self->{name}", given)
                body[2:2] = after
            elif after:
                body = [f"const HRESULT hr = self->{name}({', '.join(given)});", *after, "return hr;"]
            else:
                body = [f"return self->{name}({', '.join(given)});"]
            yield self.row(thing, script or name, flags, types, before + body, names)

    def table(self, file):
        lines = [f"// Made by tools/apitables.py from {file.header[:-2]}.api", f'#include "{file.header}"',
                 '#include "modules/vynapi/api_call.h"', '#include "modules/vynapi/api_table.h"', "", "using namespace script;", ""]
        for thing in file.things:
            if not isinstance(thing, Interface):
                continue
            space, short = split_name(thing.name)
            base = self.made.find(thing.base, space) or ""
            kinds = thing.kinds[1] if thing.kinds else "0"
            rows = list(self.rows(thing))
            lines += [f"static const Interface s_{space}_{short}(", f'    "{thing.name}", "{base}", {self.guid(thing.name)}, {kinds},',
                      "    {", *rows, "    });", ""]
        return "\n".join(lines)

    def constants(self):
        lines = ["// Made by tools/apitables.py from all descriptions", '#include "modules/vynapi/api_table.h"', "",
                 "const script::Constant script::constants[] = {"]
        seen = set()
        for thing in self.made.things.values():
            if not isinstance(thing, Enumeration):
                continue
            last, offset = "-1", 0
            for text, _ in thing.values:
                name, _, value = (part.strip() for part in text.rstrip(",").partition("="))
                last, offset = (value, 0) if value else (last, offset + 1)
                if name not in seen:
                    seen.add(name)
                    lines.append(f'    {{ "{name}", int32_t({last}) + {offset} }},' if offset else f'    {{ "{name}", int32_t({last}) }},')
        return "\n".join(lines + ["    { nullptr, 0 },", "};", ""])


def main(root, output):
    try:
        tables = Tables(root)
        texts = {output / (file.header[:-2].replace("/", "_") + ".cpp"): tables.table(file) for file in tables.made.files}
        texts[output / "constants.cpp"] = tables.constants()
        texts[output / "members.js"] = "const api = " + json.dumps(tables.members) + ";\n"
    except Fault as fault:
        print(fault)
        return 1
    output.mkdir(parents=True, exist_ok=True)
    for path, text in texts.items():
        if not path.exists() or path.read_text(encoding="utf-8") != text:
            path.write_text(text, encoding="utf-8")
    for path in output.glob("*.*"):
        if path not in texts:
            path.unlink()
    return 0


if __name__ == "__main__":
    sys.exit(main(pathlib.Path(sys.argv[1]).resolve(), pathlib.Path(sys.argv[2]).resolve()))
