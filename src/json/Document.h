#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "json/Node.h"
#include "json/Value.h"

namespace json {

// The nodes of a text or of a parsed value, and the texts that they point to where the source has them in another form.
class Document {
public:
    enum class Source {
        Foreign, // must be JSON to the letter, with valid UTF-8 and at most 128 levels
        Own, // written by this program from what it holds, however deep
    };

    // The text and the value must outlive the document.
    explicit Document(std::string_view text, Source = Source::Foreign);
    explicit Document(Value const&);

    // Runs the reader on the whole document. Whatever stands behind the value of a text is an error.
    Result<> read(ReadFunction, void* value) const;

private:
    friend struct TextReader;

    void append(Value const&);

    std::string_view m_text;
    std::vector<Node> m_nodes;
    std::unique_ptr<char[]> m_strings; // of a text, together shorter than the text itself
};

}
