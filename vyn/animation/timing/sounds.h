#pragma once
#include "core/base/byte_source.h"
#include "core/runtime/texts.h"

#include <QString>

#include <array>
#include <vector>

struct IPresentation;

/// A sound that comes with the program.
struct BuiltInSound {
    const char *file;
    int id; ///< as documents of an older kind tell it
    NamedText name;

    /// Where it lies on this computer.
    QString path() const;
};
const std::array<BuiltInSound, 19> &builtInSounds();
/// By the name that people read or by that of the file, in any case. Null for others.
const BuiltInSound *findBuiltInSound(const QString &name);

/// What is heard when a slide comes.
struct KEzuSoundEffect {
    enum Kind { None = 0, StopsPrevious = 1, Plays = 2 };

    int kind = None;
    QString name {}; ///< of the file
    zbase::ByteSourcePtr data {};
    bool loops = false; ///< until another sound begins
    double volume = 0.5; ///< 0 to 1; only effects have one
    bool isMuted = false;

    bool isSameAs(const KEzuSoundEffect &other) const;
    friend bool operator==(const KEzuSoundEffect &a, const KEzuSoundEffect &b) { return a.isSameAs(b) && a.loops == b.loops; }
};

/// Kind None when the file can't be read or is no WAV.
KEzuSoundEffect soundOfFile(const QString &path);
/// Its bytes as a part of a file. Equal sounds give the same, so that a file holds them once.
zbase::ByteSourcePtr partOfSound(const KEzuSoundEffect &sound);
/// The sounds that the presentation holds and that don't come with the program, each of them once.
std::vector<KEzuSoundEffect> ownSounds(IPresentation *presentation);
