#pragma once
class QImage;
class QString;

/// What stands for a file of another program on the slide: its sign and its name. `label`: instead of the name.
QImage signOfFile(const QString &path, const QString &label = {});
