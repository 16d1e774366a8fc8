#pragma once
class QImage;
class QString;

/// What stands for a file of another program on the slide: its sign above the label, which may be empty.
/// iconFile: a picture, or a file with several, instead of the sign of its kind; null when it holds
/// none of that number.
QImage signOfFile(const QString &path, const QString &label, const QString &iconFile = {}, int iconIndex = 0);
