/*
 * Runs read and adds up its time by folder if it took over a second: after two reads of 1.6
 * seconds, 3.2 exceeds Most and the third is refused.
 */
#include "vyn/application/designs/gallery_reading.h"

#include <QFileInfo>
#include <QHash>

#include <ctime>

bool readForGallery(const QString &path, const std::function<void()> &read)
{
    constexpr std::clock_t Slow = CLOCKS_PER_SEC, Most = 3 * CLOCKS_PER_SEC;
    static QHash<QString, std::clock_t> slow; // by folder
    const QString folder = QFileInfo(path).path();
    if (slow.value(folder) > Most)
        return false;
    const std::clock_t begin = std::clock();
    read();
    if (const std::clock_t time = std::clock() - begin; time > Slow)
        slow[folder] += time;
    return true;
}
