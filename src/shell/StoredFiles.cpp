/*
 * Finds the stored file that a path stands for, and unpacks files into memory.
 */
#include "StoredFiles.h"

#include <brotli/decode.h>

#include <algorithm>

QByteArray StoredFile::decompress() const
{
    QByteArray file(size, Qt::Uninitialized);
    auto written = size;
    BrotliDecoderDecompress(compressed.size(), reinterpret_cast<std::uint8_t const*>(compressed.data()),
        &written, reinterpret_cast<std::uint8_t*>(file.data()));
    return file;
}

StoredFile const& find_stored_file(QString path)
{
    // "/rules/" is tried as /rules, /rules.html and /rules/index.html. "/" becomes an empty path,
    // whose last candidate is /index.html.
    if (path.endsWith('/'))
        path.chop(1);
    for (auto const& candidate : { path, path + ".html", path + "/index.html" }) {
        auto file = std::ranges::find(stored_files, candidate.toStdString(), &StoredFile::path);
        if (file != stored_files.end())
            return *file;
    }
    // The table must hold /index.html, since the result of this search is used unchecked.
    return *std::ranges::find(stored_files, "/index.html", &StoredFile::path);
}
