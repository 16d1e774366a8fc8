#!/usr/bin/env python3
"""Makes C++ headers from the descriptions of the automation interfaces: apigen.py ROOT OUTPUT

Reads core/api/*.api and vyn/api/interfaces/*.api below ROOT and writes OUTPUT/core/api/*.h and so on; a header
that would not change keeps its time, so that nothing is compiled again. CMake calls this when it configures.

A description, one member a line, "#" starts a comment:

    interface vynoldapi::Table : IKCoreObject
      iid   914934C3-5A91-11CF-8700-00AA0060263B
      kinds 0x80000450 0x800001C3          the answers of GetObjectKind and GetInterfaceKind
      get  Columns -> Columns              property to read: get_Columns(Columns **result)
      put  Name : str                      property to write: put_Name(BSTR value)
      prop Width : f32                     both
      call Cell(i32 row, opt i32 column = 1, out i32 count) -> Cell   "= N" serves scripts that leave it out
      call Run(str name, rest array values)                          "rest" gathers all further arguments of a script
      raw  virtual int plain() = 0;        as it stands, not for scripts
      take CellFace                        all members of that block, which several interfaces share

    members vynoldapi::CellFace
      get  Shape -> Shape

    enum oldapi::ZavTriState
      zavTrue = -1
      zavFalse = 0

Types: i16 i32 u32 i64 f32 f64 size (f32, never below 0, though calls take -1 for the usual one) day (since noon of
-4712-01-01; scripts get dates) bool16 bool32 str (BSTR) cstr var (VARIANT) varptr array unknown; an enumeration; an
interface. "T*" is a pointer that is passed as it stands. A result is an out-parameter, interfaces in it carry a
reference. Marks behind a member: property, default, hidden, as NAME. An interface may "include" a header by hand.
"interface X : virtual Y" is for a class whose own base class has the bodies of Y already; there X stands first, so that
a pointer to it serves as one to Y.

A class says MEMBERS_OF_Table instead of declaring the members of that interface, and defines each. Those of a block
have a MEMBERS_OF_CellFace of their own, for the class that has their bodies.
"""
import pathlib
import re
import sys

PLAIN = {
    "i16": "int16_t", "i32": "int32_t", "u32": "uint32_t", "i64": "int64_t", "f32": "float", "size": "float", "f64": "double", "day": "double",
    "bool16": "VARIANT_BOOL", "bool32": "BOOL", "str": "BSTR", "cstr": "const WCHAR *", "var": "VARIANT",
    "varptr": "const VARIANT *", "array": "const SAFEARRAY *", "unknown": "IUnknown *", "guid": "const GUID &",
}
FOLDERS = ("core/api", "vyn/api/interfaces")
MARK = re.compile(r"\s+(property|default|hidden|as \w+)$")


class Fault(Exception):
    pass


class Interface:
    def __init__(self, name, base, where):
        self.name, self.base, self.where = name, base.replace("virtual ", ""), where
        self.virtual = "virtual " if self.base != base else ""
        self.iid, self.kinds, self.includes, self.members = None, None, [], []


class Block(Interface):
    """Members that several interfaces take in; no type of its own."""


class Enumeration:
    def __init__(self, name, where):
        self.name, self.where, self.values = name, where, []


def split_name(name):
    """vynoldapi::Table -> (vynoldapi, Table); a name without a namespace stands in none."""
    space, _, short = name.rpartition("::")
    return space, short


def member_name(line):
    found = re.search(r"(\w+)\(", line)
    return found[1] if found else ""


class Description:
    """Everything that one file describes."""

    def __init__(self, path, root):
        self.path = path
        self.header = path.relative_to(root).with_suffix(".h").as_posix()
        self.comment, self.things = [], []
        self.read()

    def read(self):
        current, remark = None, []
        for number, line in enumerate(self.path.read_text(encoding="utf-8").split("\n"), 1):
            where = f"{self.path}:{number}"
            text, _, note = re.sub(r"(^|\s)#", "\0", line).partition("\0")
            text, note = text.strip(), note.strip()
            if not text:
                # A comment before a blank line is the file's, others belong to what follows.
                if note:
                    remark.append(note)
                elif not self.things:
                    self.comment, remark = self.comment + remark, []
                continue
            word, _, rest = text.partition(" ")
            rest = rest.strip()
            if word in ("interface", "members"):
                name, _, base = rest.partition(" : ")
                current = (Interface if word == "interface" else Block)(name.strip(), base.strip() or "IKCoreObject", where)
                current.remark, remark = remark, []
                self.things.append(current)
            elif word == "enum":
                current = Enumeration(rest, where)
                current.remark, remark = remark, []
                self.things.append(current)
            elif isinstance(current, Enumeration):
                current.values.append((text, note))
            elif not current:
                raise Fault(f"{where}: stands in no interface")
            elif word == "iid":
                current.iid = rest
            elif word == "kinds":
                current.kinds = rest.split()
            elif word == "include":
                current.includes.append(rest.strip('"'))
            elif word in ("get", "put", "prop", "call", "raw", "take"):
                current.members.append((word, rest, where, note))
                remark = []  # headings among members
            else:
                raise Fault(f"{where}: \"{word}\" is no kind of line")


class Generator:
    def __init__(self, root):
        self.files = [Description(path, root) for folder in FOLDERS for path in sorted((root / folder).glob("*.api"))]
        self.home, self.things = {}, {}
        blocks = {block.name: block for file in self.files for block in file.things if isinstance(block, Block)}
        for file in self.files:
            file.blocks = [thing for thing in file.things if isinstance(thing, Block)]
            file.things = [thing for thing in file.things if not isinstance(thing, Block)]
            for thing in file.things:
                if isinstance(thing, Interface):
                    self.take(thing, blocks)
                if thing.name in self.things:
                    raise Fault(f"{thing.where}: {thing.name} is described twice")
                self.things[thing.name], self.home[thing.name] = thing, file

    @staticmethod
    def take(thing, blocks):
        """Puts the members of blocks where the interface takes them in; own are those that it lists itself."""
        taken, thing.own = thing.members, []
        thing.members = []
        for member in taken:
            if member[0] != "take":
                thing.own.append(member)
                thing.members.append(member)
                continue
            block = blocks.get(f"{split_name(thing.name)[0]}::{member[1]}")
            if not block:
                raise Fault(f"{member[2]}: no members are called {member[1]}")
            thing.members += block.members

    def find(self, name, space):
        """The full name of a described type, looked up as C++ does; None for types from elsewhere."""
        for full in (name, f"{space}::{name}", f"oldapi::{name}"):
            if full in self.things:
                return full
        return None

    def cpp_type(self, name, space, used, where):
        """The C++ type of an argument; notes described types in used."""
        if name in PLAIN:
            return PLAIN[name]
        stars = len(name) - len(name.rstrip("*"))
        plain = name.rstrip("* ")
        full = self.find(plain, space)
        if full:
            used.add(full)
            if isinstance(self.things[full], Enumeration):
                return "::" + full + (" " + "*" * stars if stars else "")
            return f"::{full} *" + "*" * stars
        if plain in PLAIN:
            return PLAIN[plain] + " " + "*" * stars
        if re.fullmatch(r"I[A-Z]\w*", plain):
            used.add(plain)
            return f"::{plain} *" + "*" * stars
        raise Fault(f"{where}: nobody describes {name}")

    @staticmethod
    def declare(kind, name):
        return kind + name if kind.endswith(("*", "&")) else f"{kind} {name}"

    def out(self, name, space, used, where, argument="result"):
        kind = self.cpp_type(name, space, used, where)
        return self.declare(kind + ("*" if kind.endswith("*") else " *"), argument)

    def member(self, word, text, space, used, where):
        """The declarations of one member."""
        if word == "raw":
            return [text]
        while MARK.search(text):
            text = MARK.sub("", text)
        if word == "call":
            found = re.fullmatch(r"(\w+)\((.*)\)(?:\s*->\s*(\S+))?", text)
            if not found:
                raise Fault(f"{where}: can't read \"{text}\"")
            arguments = []
            for argument in filter(None, (a.strip() for a in found[2].split(","))):
                words = [w for w in argument.partition("=")[0].split() if w not in ("opt", "rest")]
                is_out = words[0] == "out"
                if len(words) - is_out != 2:
                    raise Fault(f"{where}: an argument is a type and a name: \"{argument}\"")
                kind, name = words[-2:]
                arguments.append(self.out(kind, space, used, where, name) if is_out
                                 else self.declare(self.cpp_type(kind, space, used, where), name))
            if found[3]:
                arguments.append(self.out(found[3], space, used, where))
            return [f"virtual HRESULT {found[1]}({', '.join(arguments)}) = 0;"]
        found = re.fullmatch(r"(\w+)\s*(?:->|:)\s*(\S+)", text)
        if not found:
            raise Fault(f"{where}: can't read \"{text}\"")
        name, kind = found.groups()
        lines = []
        if word in ("get", "prop"):
            lines.append(f"virtual HRESULT get_{name}({self.out(kind, space, used, where)}) = 0;")
        if word in ("put", "prop"):
            lines.append(f"virtual HRESULT put_{name}({self.declare(self.cpp_type(kind, space, used, where), 'value')}) = 0;")
        return lines

    def ancestors_members(self, thing):
        """Names of the members of the described bases, each with the nearest base that has it."""
        found = {}
        while base := self.find(thing.base, split_name(thing.name)[0]):
            thing = self.things[base]
            for word, text, where, _ in thing.members:
                for line in self.member(word, text, split_name(base)[0], set(), where):
                    found.setdefault(member_name(line), base)
        return found

    def interface(self, thing, used, includes):
        space, short = split_name(thing.name)
        base = self.find(thing.base, space)
        if base:
            includes.add(self.home[base].header)
        elif thing.base in ("IKCoreObject", "IKCoreObjects"):
            includes.add("core/base/core_object.h")
        elif not thing.includes and thing.base != "IUnknown":
            raise Fault(f"{thing.where}: nobody describes {thing.base}")
        includes.update(thing.includes)
        lines = [f"/// {note}" for note in thing.remark] + [f"struct {short} : {thing.virtual}::{base or thing.base} {{"]
        if thing.kinds:
            lines.append(f"    static constexpr uint32_t ObjectKind = {thing.kinds[0]}, InterfaceKind = {thing.kinds[1]};")
        # A member that returns something more special than the base's must not hide that one.
        inherited, own = self.ancestors_members(thing), []
        for word, text, where, note in thing.members:
            made = self.member(word, text, space, used, where)
            for name in map(member_name, made):
                if name in inherited and name not in own:
                    own.append(name)
                    lines.append(f"    using ::{inherited[name]}::{name};")
            lines += ["    " + line + (f" ///< {note}" if note and line is made[0] else "") for line in made]
        return lines + ["};"]

    def members_of(self, thing, members):
        """The macro by which classes declare what an interface or block lists; none for those with bodies of their own."""
        space, short = split_name(thing.name)
        lines = [line for word, text, where, _ in members for line in self.member(word, text, space, set(), where)]
        if not lines or not all(re.fullmatch(r"virtual .*\)( const)? = 0;", line) for line in lines):
            return []
        made = [line.replace("virtual ", "    ", 1).replace(" = 0;", " override;") for line in lines]
        return [f"#define MEMBERS_OF_{short} \\", *(line + " \\" for line in made[:-1]), made[-1]]

    def enumeration(self, thing):
        short = split_name(thing.name)[1]
        values = [f"    {value}," + (f" ///< {note}" if note else "") for value, note in thing.values]
        return [f"/// {note}" for note in thing.remark] + [f"enum {short} : int32_t {{", *values, "};"]

    def header(self, file):
        used, includes, bodies, ids = set(), {"core/base/unknown.h"}, [], []
        for thing in file.things:
            space, short = split_name(thing.name)
            body = (self.enumeration(thing) if isinstance(thing, Enumeration) else self.interface(thing, used, includes))
            bodies.append((space, body))
            if isinstance(thing, Interface):
                ids.append((thing.name, thing.iid))
                if thing.iid:
                    bodies[-1][1].append(f"inline constexpr GUID IID_{short} = guidFromText(\"{thing.iid}\");")
        includes.discard(file.header)
        forward = {}
        for name in sorted(used):
            space, short = split_name(name)
            is_enum = isinstance(self.things.get(name), Enumeration)
            forward.setdefault(space, []).append(f"enum {short} : int32_t;" if is_enum else f"struct {short};")
        for name in ("VARIANT", "SAFEARRAY"):
            if any(re.search(rf"\b{name}\b", line) for _, body in bodies for line in body):
                forward.setdefault("", []).append(f"struct {name};")

        lines = ["#pragma once", f"// Made by tools/apigen.py from {file.header[:-2]}.api"] + [f"// {c}" for c in file.comment]
        lines += [f"#include \"{name}\"" for name in sorted(includes)] + [""]
        for space in sorted(forward):
            lines += ([f"namespace {space} {{"] if space else []) + forward[space] + (["}"] if space else [])
        open_space = None
        for space, body in bodies:
            if space != open_space:
                lines += (["}"] if open_space else []) + ["", *([f"namespace {space} {{"] if space else [])]
                open_space = space
            lines += ["", *body] if lines[-1] and not lines[-1].startswith("namespace") else body
        lines += ["}"] if open_space else []
        lines.append("")
        for name, iid in ids:
            lines.append(f"Z_IID(::{name}, \"{iid}\")" if iid else f"Z_NAMED_IID(::{name})")
        for name, _ in ids:
            lines += self.members_of(self.things[name], self.things[name].own)
        for block in file.blocks:
            lines += self.members_of(block, block.members)
        return "\n".join(lines) + "\n"


def main(root, output):
    try:
        generator = Generator(root)
        texts = {output / file.header: generator.header(file) for file in generator.files}
    except Fault as fault:
        print(fault)
        return 1
    for path, text in texts.items():
        path.parent.mkdir(parents=True, exist_ok=True)
        if not path.exists() or path.read_text(encoding="utf-8") != text:
            path.write_text(text, encoding="utf-8")
    for folder in FOLDERS:
        for path in (output / folder).glob("*.h"):
            if path not in texts:
                path.unlink()
    return 0


if __name__ == "__main__":
    sys.exit(main(pathlib.Path(sys.argv[1]).resolve(), pathlib.Path(sys.argv[2]).resolve()))
