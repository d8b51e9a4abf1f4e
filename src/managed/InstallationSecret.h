#pragma once

#include <initializer_list>

#include "json/Record.h"
#include "managed/OperatorCode.h"

// 32 random bytes that the store of this installation was made with. They never leave the computer. Whatever belongs to this
// installation alone is derived from them, each thing under a context of its own.
class InstallationSecret {
public:
    explicit InstallationSecret(Bytes32 const& bytes)
        : m_bytes(bytes)
    {
    }

    Bytes32 derive(std::string_view context, std::initializer_list<std::string_view> parts = {}) const;

    // By which the organiser knows this installation.
    std::string installation_id() const;

private:
    friend struct CodeEnvelope;

    Bytes32 m_bytes;
};

// A value that only an operator's code opens, and only on this installation. The context says what it is and whose.
struct CodeEnvelope {
    Bytes32 salt {};
    Bytes encrypted;

    static Result<CodeEnvelope> seal(InstallationSecret const&, OperatorCode const&, std::string_view context, ByteView value);

    // managed_operator_code_invalid for the wrong code, which cannot be told from a damaged envelope.
    Result<Bytes> open(InstallationSecret const&, OperatorCode const&, std::string_view context) const;

    bool operator==(CodeEnvelope const&) const = default;
    static json::Table const fields;
};
