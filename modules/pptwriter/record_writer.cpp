/*
 * Appends nested binary records to one buffer; start() writes a container's size as zero and end()
 * patches it, so the calls must pair up.
 */
#include "modules/pptwriter/record_writer.h"

#include "modules/pptreader/records.h"

namespace ppt {

static void writeHeader(QByteArray &out, int type, int instance, int version, int size)
{
    // Version takes the low four bits: instance 1 with version 15 gives 0x1F.
    out += Bytes().u16(instance << 4 | version).u16(type).u32(uint32_t(size));
}

void RecordWriter::start(int type, int instance)
{
    constexpr int HoldsRecords = 0xF;
    writeHeader(m_bytes, type, instance, HoldsRecords, 0);
    m_open.push_back(m_bytes.size());
}

void RecordWriter::end()
{
    const int start = m_open.back();
    m_open.pop_back();
    const auto size = uint32_t(m_bytes.size() - start);
    // Size is the header's last field, so it sits just before the contents.
    memcpy(m_bytes.data() + start - sizeof size, &size, sizeof size);
}

void RecordWriter::add(int type, const QByteArray &contents, int instance, int version)
{
    writeHeader(m_bytes, type, instance, version, contents.size());
    m_bytes += contents;
}

void RecordWriter::addText(const QString &text, int instance)
{
    add(RtString, Bytes().text(text), instance);
}

}
