#!/usr/bin/env python3
"""Lists regular expressions of the program that take far too long for some short text, as strangers may put into a file.

Makes texts that nearly match, repeats parts of them, and measures as the program matches. A line says how long the worst took,
where the expression stands, and which text it was: START, then REPEATED over and over. Those that only see short texts may stay."""
import ctypes
import random
import re
import subprocess
import sys
import time
import warnings

try:
    import re._parser as parser
except ImportError:  # before Python 3.11
    import sre_parse as parser

Long, Short, TooLong = 20000, 2000, 0.1  # letters, letters, seconds
CaseInsensitive, MatchesLines, MatchesAll, Unicode, Utf = 0x8, 0x400, 0x20, 0x20000, 0x80000

pcre = ctypes.CDLL("libpcre2-16.so.0")
pointer, size = ctypes.c_void_p, ctypes.c_size_t
for name, result, arguments in (("compile", pointer, [pointer, size, ctypes.c_uint32, pointer, pointer, pointer]),
                                ("match_data_create_from_pattern", pointer, [pointer, pointer]),
                                ("jit_compile", ctypes.c_int, [pointer, ctypes.c_uint32]),
                                ("jit_stack_create", pointer, [size, size, pointer]),
                                ("match_context_create", pointer, [pointer]),
                                ("jit_stack_assign", None, [pointer, pointer, pointer]),
                                ("match", ctypes.c_int, [pointer, pointer, size, size, ctypes.c_uint32, pointer, pointer])):
    function = getattr(pcre, f"pcre2_{name}_16")
    function.restype, function.argtypes = result, arguments
context = pcre.pcre2_match_context_create_16(None)
pcre.pcre2_jit_stack_assign_16(context, None, pcre.pcre2_jit_stack_create_16(32 << 10, 512 << 10, None))


def utf16(text):
    units = text.encode("utf-16-le", "surrogatepass")
    return ctypes.create_string_buffer(units + b"\0\0"), len(units) // 2


def matcher(pattern, options):
    """Tells how many seconds a text takes."""
    text, length = utf16(pattern)
    code = pcre.pcre2_compile_16(text, length, options | Utf, ctypes.byref(ctypes.c_int()), ctypes.byref(size()), None)
    if not code:
        raise ValueError(pattern)
    pcre.pcre2_jit_compile_16(code, 1)
    found = pcre.pcre2_match_data_create_from_pattern_16(code, None)

    def seconds(subject):
        text, length = utf16(subject)
        start = time.process_time()
        pcre.pcre2_match_16(code, text, length, 0, 0, found, context)
        return time.process_time() - start
    return seconds


def fits(letter, choices):
    for kind, value in choices:
        kind = str(kind)
        if kind == "LITERAL" and value == ord(letter) or kind == "RANGE" and value[0] <= ord(letter) <= value[1]:
            return True
        if kind == "CATEGORY":
            category = str(value)
            of = {"DIGIT": letter.isdigit(), "SPACE": letter.isspace(), "WORD": letter.isalnum() or letter == "_"}
            if of.get(category.split("_")[-1], False) != ("NOT_" in category):
                return True
    return False


def sample(tree, chance):
    """Some text that the expression matches, or nearly."""
    text = ""
    for kind, value in tree:
        kind = str(kind)
        if kind == "LITERAL":
            text += chr(value)
        elif kind in ("ANY", "NOT_LITERAL"):
            text += "x"
        elif kind == "IN":
            isNegated = str(value[0][0]) == "NEGATE"
            letters = [c for c in "1a xA<.,-\"/#;" if fits(c, value[isNegated:]) != isNegated]
            text += chance.choice(letters or [chr(v) for k, v in value if str(k) == "LITERAL"] or ["?"])
        elif kind.endswith("REPEAT"):
            for _ in range(min(value[1], max(value[0], chance.choice([1, 1, 2])))):
                text += sample(value[2], chance)
        elif kind == "SUBPATTERN":
            text += sample(value[3], chance)
        elif kind == "BRANCH":
            text += sample(chance.choice(value[1]), chance)
    return text


def expressions():
    """File, line, expression and options of all that stand in the sources as they are."""
    files = subprocess.run(["git", "grep", "-l", "QRegularExpression", "--", "*.cpp", ":!*_test.cpp"], capture_output=True, text=True, check=True)
    for file in files.stdout.split():
        source = open(file, encoding="utf-8").read()
        for said in re.finditer(r"QRegularExpression\b[^;]*;(?:[^;\n]*\"[^;\n]*;)?", source):
            options = sum(flag for flag, word in ((CaseInsensitive, "CaseInsensitive"), (MatchesAll, "DotMatches"), (MatchesLines, "Multiline"), (Unicode, "UseUnicode")) if word in said[0])
            for literal in re.findall(r"Q(?:StringLiteral|Latin1String)\(\s*(R\"\(.*?\)\"|\"(?:[^\"\\]|\\.)*\")\)", said[0]):
                pattern = literal[3:-2] if literal[0] == "R" else literal[1:-1].encode("latin1", "backslashreplace").decode("unicode_escape")
                yield file, source.count("\n", 0, said.start()) + 1, pattern, options


def slowest(pattern, seconds):
    """The most seconds, with the text."""
    plain = re.sub(r"\\x\{([0-9A-Fa-f]+)\}", lambda code: re.escape(chr(int(code[1], 16))), pattern)
    plain = re.sub(r"([*+?])\+", r"\1", re.sub(r"\\[pP]\{\w+\}", r"\\w", plain)).replace("\\z", "$")
    chance = random.Random(1)
    tree = parser.parse(plain)
    samples = [sample(tree, chance)[:90] for _ in range(6)]
    words = list(dict.fromkeys(re.findall(r"[\w:<>/=\"\- ]{2,}", re.sub(r"\\[a-zA-Z]|[?*+(]{1,3}[:=!]?", " \0", pattern).replace("\\", ""))))[:8]
    texts = {(one[:i], one[i:j]) for one in samples for i in range(len(one)) for j in (i + 1, i + 2, i + 3, i + 5, i + 8, len(one)) if j <= len(one)}
    texts = chance.sample(sorted(texts), min(400, len(texts))) + [(start, one + other) for start in [""] + words for one in words for other in ["", " ", ">", "x"] + words]
    end = "\x01" + "".join(sorted(set("".join(samples))))  # else a missing letter ends the search at once

    def time_of(text, length):
        return seconds(text[0] + text[1] * (length // len(text[1])) + end)
    worst = max(texts, key=lambda text: time_of(text, Short), default=None)
    return (time_of(worst, Long), worst) if worst else (0, None)


warnings.filterwarnings("ignore")
seen = set()
for file, line, pattern, options in expressions():
    if len(pattern) < 4 or pattern in seen:
        continue
    seen.add(pattern)
    try:
        took, text = slowest(pattern, matcher(pattern, options))
    except (ValueError, re.error):
        print(f"{file}:{line}: not understood: {pattern}", file=sys.stderr)
        continue
    if took > TooLong:
        print(f"{took:.1f} s  {file}:{line}  {pattern}\n        START {text[0]!r} REPEATED {text[1]!r}", flush=True)
