#pragma once
// What of an SVG may go to the renderer.
#include <QByteArray>

namespace zpt {

/// The same drawing without anything that lies outside of it: the renderer would read files of this computer, and wait for
/// ever where one is a pipe. Pictures inside stay when they can be shown safely.
QByteArray selfContainedSvg(const QByteArray &svg);

}
