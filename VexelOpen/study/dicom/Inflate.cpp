/*
 * Unpacks a raw deflate stream from a device, starting at a given offset, into one byte array.
 */
#include "VexelOpen/study/dicom/Inflate.h"

#include <zlib.h>

#include <QIODevice>

Result<QByteArray> Inflate(QIODevice& device, qint64 offset) {
    // Keeps a small file from filling the memory. The size is tested before each chunk, so the
    // output can pass this limit by less than 64 KiB.
    constexpr int mostBytes = 1 << 30;
    // The minus sign tells zlib that no header or checksum surrounds the data.
    constexpr int rawDeflate = -15;
    if (!device.seek(offset)) return Fail(Failure::Kind::Io, "The file can't be read.");
    z_stream stream{};
    if (inflateInit2(&stream, rawDeflate) != Z_OK) return Fail(Failure::Kind::Internal, "There isn't enough memory.");
    QByteArray out;
    QByteArray in;
    int state = Z_OK;
    while (state == Z_OK && out.size() < mostBytes) {
        if (stream.avail_in == 0) {
            in = device.read(1 << 16);
            if (in.isEmpty()) break;
            stream.next_in = reinterpret_cast<Bytef*>(in.data());
            stream.avail_in = static_cast<uInt>(in.size());
        }
        char chunk[1 << 16];
        stream.next_out = reinterpret_cast<Bytef*>(chunk);
        stream.avail_out = sizeof chunk;
        state = inflate(&stream, Z_NO_FLUSH);
        out.append(chunk, static_cast<int>(sizeof chunk - stream.avail_out));
    }
    inflateEnd(&stream);
    // Z_OK passes as well, so input that stops before the end mark still yields what was unpacked
    // until then.
    if (out.isEmpty() || (state != Z_STREAM_END && state != Z_OK))
        return Fail(Failure::Kind::BadFile, "The file is damaged: it can't be unpacked.");
    return out;
}
