#pragma once

#include <QFile>

// The text of a script that the program runs in a page, by its path among the program's resources.
inline QString read_script(QString const& path)
{
    QFile file(path);
    file.open(QFile::ReadOnly);
    return QString::fromUtf8(file.readAll());
}
