#!/usr/bin/env python3
"""Fails when a file includes something that does not lie below it, or has a way out of the program of its own: check_includes.py ROOT"""
import pathlib
import re
import sys

# A folder may include itself and folders of a smaller level.
LEVELS = {
    "core/base": 1,
    "core/runtime": 2,
    "core/api": 3, "core/store": 3, "core/paint": 3,
    "core/layer": 4,
    "core/drawing": 5,
    "core/text": 6,
    "core/maths": 7, "core/edit": 7,
    "core/markup": 8,
    "core/app": 9, "core/smartart": 9,
    "core/chart": 10,
    "core/startup": 11,
    "vyn/api/interfaces": 19,
    "vyn/model": 21,
    "vyn/api/framework": 22, "vyn/tables": 22, "vyn/animation": 22,
    "vyn/view": 23,
    "vyn/interaction": 24,
    "vyn/io": 25,
    "vyn/application": 26,
    "vyn/automation": 27,
    "vyn/show": 28,
    "vyn/commands": 29,
    "vyn/ui": 30,
    "vyn/testsupport": 31,
    "vyn/shell": 32,
    "modules": 40,
    "launcher": 50,
    "tools": 50,
}
# Only the pages that edit charts need windows.
EXCEPTIONS = {("core/chart", "core/app"): "core/chart/ui"}

# The ways to other programs and to the network, and who may use them. What presentations want goes through vyn/application/gate.
# And files of people's get their place through core/base/new_file.h alone: other ways lose work on full disks and lost shares.
DOORS = {
    # Who asks so gets everything. What a presentation named is asked for as Asker::of(presentation).
    "Asker::people": {
        "vyn/application/gate/gate",
        "vyn/automation/macros/add_ins",  # those that people installed
        "vyn/automation/macros/macro_store",
        "vyn/automation/shapes/media/followed_files",  # allowed before
        "vyn/automation/shapes/media/web_pictures",  # servers that people have read
        "vyn/ui/dialogs/insert/web_page_dialog",
        "vyn/ui/ribbon/base/macro_button",
    },
    # Tries all plug-ins, and that for PostScript starts an interpreter: zpt::readKnownPicture doesn't.
    "QImage::fromData": {"core/paint/metafile_canvas"},  # which names the format
    # Reads the files that a drawing names, and takes any memory: zpt::readSentPicture doesn't.
    r"(QImageReader|loadFromData)": {
        "core/drawing/picture_store",  # files that people chose, by formats that it knows
        "core/paint/clear_greys",  # names the format
        "core/paint/image_header",
        "core/paint/picture_formats",
        "core/paint/variant_image",
        "modules/player/moving_pictures",  # names the format
        "vyn/io/objects/object_sign",  # names the format
        "vyn/model/slides/design_arrival",  # names the format
        "vyn/model/textview/placeholder_prompts",  # our own signs
        "vyn/ui/panes/files/file_panes",  # asks for the list of formats
    },
    # Names in boxes may be whole sentences of strangers: withNames puts them in.
    r'\w*(?:essageBox|TickBox)\((?:[^;"]|"(?:\\.|[^"\\])*")*?\.arg': set(),
    "MatchExtension": set(),  # looks for the file, which may be on a host that documents want to be called: kindByName doesn't
    "QSaveFile": set(),
    "QFile::copy": set(),
    "(QDesktopServices|openInItsProgram)": {"vyn/application/gate/gate", "core/runtime/file_program"},
    "StartDetach": {"vyn/application/gate/gate", "core/runtime/services"},
    "QNetworkAccessManager": {"core/runtime/downloads"},
    "QTcpSocket": {"core/runtime/web_proxy"},
    "QUdpSocket": set(),
    "QSslSocket": set(),
    r"QWebEngine\w+": {"modules/vynweb/web_view"},
    "QProcess": {
        "core/runtime/services",  # the mail program, for people
        "vyn/application/presentation/output/copy_job",  # this program itself
        "vyn/application/presentation/serving/preview_server",
        "vyn/automation/shapes/media/sound_recorder",
        "vyn/show/video/media_tools",
        "vyn/show/video/video_file",
        "core/runtime/closed_room",  # where those work that read files
        "vyn/io/filters/outside_program",  # those that settings name
        "vyn/ui/show/display_settings",
        "vyn/shell/startup/window_watch",  # this program itself
    },
}

INCLUDE = re.compile(r'^\s*#\s*include\s*"([^"]+)"', re.M)
# A name that is only announced may say where it is told: "struct IKSettings; // vyn/api/interfaces/settings.h"
ANNOUNCED = re.compile(r"^(?:class|struct) (\w+); // (\S+\.h)$", re.M)


def room(path):
    """The longest known folder that holds the path, or None."""
    parts = path.split("/")
    for n in range(len(parts), 0, -1):
        name = "/".join(parts[:n])
        if name in LEVELS:
            return name
    return None


def main(root):
    faults = []
    for top in ("core", "vyn", "modules"):
        for file in sorted((root / top).rglob("*")):
            if file.suffix not in (".h", ".cpp") or file.name.endswith("_test.cpp"):
                continue
            name = file.relative_to(root).as_posix()
            own = room(name)
            if own is None:
                faults.append(f"{name}: lies in no known folder")
                continue
            text = file.read_text(encoding="utf-8")
            for door, users in DOORS.items():
                if not re.search(r"_for_tests\.(h|cpp)$", name) and name.rsplit(".", 1)[0] not in users and (found := re.search(rf"\b{door}\b", text)):
                    faults.append(f"{name}: may not use {found[0]}, see DOORS in this program")
            for thing, home in ANNOUNCED.findall(text):
                told = (root / home).read_text(encoding="utf-8") if (root / home).exists() else ""
                if not re.search(rf"\b(class|struct) {thing}\b[^;]*\{{", told) and not (root / home).with_suffix(".api").exists():
                    faults.append(f"{name}: {home} doesn't tell what {thing} is")
            for target in INCLUDE.findall(text):
                other = room(target)
                if other is None or other == own:
                    continue
                allowed = EXCEPTIONS.get((own, other))
                if LEVELS[other] >= LEVELS[own] or (allowed and not name.startswith(allowed)):
                    faults.append(f"{name}: may not include {target}")
    print("\n".join(faults) if faults else "every include points downwards, and no door stands open")
    return 1 if faults else 0


if __name__ == "__main__":
    sys.exit(main(pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else ".").resolve()))
