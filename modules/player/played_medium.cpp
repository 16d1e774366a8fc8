#include "modules/player/played_medium.h"

#include "core/base/playable_medium.h"
#include "modules/player/embedded_bytes.h"
#include "vyn/automation/shapes/media/links.h"

PlayedMedium::PlayedMedium(const QString &path)
{
    const QByteArray description = descriptionOfFile(path);
    if (!isPlayableMedium(description))
        return;
    m_url = QUrl::fromLocalFile(path);
    m_turn = turnOfFilm(description);
}

PlayedMedium::PlayedMedium(const zbase::ByteSourcePtr &data)
    : m_embedded(EmbeddedBytes::of(data))
{
    m_url = m_embedded->url();
}

PlayedMedium::PlayedMedium(IKExObjAtom *medium, const QString &folder)
    : PlayedMedium(medium->data() ? PlayedMedium(medium->data()) : PlayedMedium(links::fileOfMedium(folder, medium)))
{
}

int PlayedMedium::turn() const { return m_embedded ? m_embedded->turn() : m_turn; }
