/*
 * Wraps a path, a byte source or a document's medium as the MediumBytes that players read, where
 * files are read piece by piece and looked at first.
 */
#include "modules/player/played_medium.h"

#include "core/base/files.h"
#include "core/base/playable_medium.h"
#include "core/base/temporary_files.h"
#include "modules/player/medium_bytes.h"
#include "vyn/automation/shapes/media/links.h"

#include <QFile>

namespace {

/// As it lies there, however long it is.
class OpenFile final : public zbase::ByteSource {
public:
    explicit OpenFile(const QString &path)
        : m_file(path)
        , m_size(openToRead(m_file) ? m_file.size() : 0)
    {
    }
    int64_t size() const override { return m_size; }
    uint32_t checksum() const override { return 0; }
    QByteArray read() const override { return {}; }
    QByteArray readFrom(int64_t place, int64_t count) const override { return readAt(m_file, place, count); }

private:
    QFile m_file;
    // Taken once when the file is opened, and 0 if that fails. It must stay declared after m_file,
    // since members are set up in this order.
    const int64_t m_size;
};

}

PlayedMedium::PlayedMedium(const QString &path)
{
    const auto file = std::make_shared<OpenFile>(path);
    // Reads just the places that the description asks for. If they don't make a playable medium,
    // m_bytes stays null.
    if (isPlayableMedium(descriptionOfMedium([&file](qint64 place, qint64 count) { return file->readFrom(place, count); })))
        *this = PlayedMedium(file);
}

PlayedMedium::PlayedMedium(const zbase::ByteSourcePtr &data)
    : m_bytes(MediumBytes::of(data))
{
}

PlayedMedium::PlayedMedium(IKExObjAtom *medium, const QString &folder)
    : PlayedMedium(medium->data() ? PlayedMedium(medium->data()) : PlayedMedium(links::fileOfMedium(folder, medium)))
{
}
