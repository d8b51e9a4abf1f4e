#pragma once

#include <QByteArray>
#include <QString>

#include <span>
#include <string_view>

// A file of the built interface, compressed with Brotli.
struct StoredFile {
    std::string_view path; // begins with "/"
    std::string_view content_type;
    std::size_t size; // before compression
    std::string_view compressed;

    QByteArray decompress() const;
};

// The whole interface. store-files.mjs writes the table while the program is built.
extern std::span<StoredFile const> const stored_files;

// The file that the path of an address stands for. An unknown path stands for the page itself.
StoredFile const& find_stored_file(QString path);
