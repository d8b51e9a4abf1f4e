/*
 * Seals records and opens them again, expecting the content back under the same key and purpose
 * and an error once the key, the purpose or a byte differs. Known vectors then pin the byte layout
 * of a record and the key derivation, and the last test looks at the marker bits of random
 * identifiers.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "platform/Random.h"
#include "platform/Sealing.h"

static Bytes from_hex(std::string_view digits)
{
    Bytes bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2)
        bytes.push_back(static_cast<std::uint8_t>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16)));
    return bytes;
}

TEST(Sealing, OpensOnlyWhatWasSealedUnderTheSameKeyAndPurpose)
{
    Bytes32 key { 1, 2, 3 };
    auto purpose = bytes_of("trevalon.test:1");
    auto sealed = seal_record(key, purpose, bytes_of("запись")).value();
    // The overhead is one leading byte of value 1, a 12-byte nonce and a 16-byte tag: 1 + 12 + 16
    // = 29.
    ASSERT_EQ(sealed.size(), 29 + bytes_of("запись").size());
    EXPECT_EQ(sealed[0], 1);
    EXPECT_EQ(text_of(open_sealed_record(key, purpose, sealed).value()), "запись");
    // Sealing the same content twice must differ, because GCM must not use a nonce again under the
    // same key.
    EXPECT_NE(seal_record(key, purpose, bytes_of("запись")).value(), sealed);

    for (std::size_t i = 0; i < sealed.size(); ++i) {
        auto damaged = sealed;
        damaged[i] ^= 1;
        EXPECT_EQ(open_sealed_record(key, purpose, damaged).error(), ErrorCode::storage_unavailable) << i;
    }
    EXPECT_FALSE(open_sealed_record({ 1, 2, 4 }, purpose, sealed));
    EXPECT_FALSE(open_sealed_record(key, bytes_of("trevalon.test:2"), sealed));

    EXPECT_EQ(open_sealed_record(key, {}, seal_record(key, {}, bytes_of("x")).value()), Bytes { 'x' });
    // Empty content can be sealed, but the bare 29 bytes are refused on opening.
    auto empty = seal_record(key, {}, {}).value();
    EXPECT_EQ(empty.size(), 29);
    EXPECT_FALSE(open_sealed_record(key, {}, empty));
    EXPECT_FALSE(open_sealed_record(key, {}, {}));
}

// The record is test case 16 of the GCM standard; the derived key was computed with the openssl command.
TEST(Sealing, AgreesWithOtherImplementations)
{
    Bytes32 key;
    std::ranges::copy(from_hex("feffe9928665731c6d6a8f9467308308feffe9928665731c6d6a8f9467308308"), key.begin());
    // After the 01 come the nonce cafebabefacedbaddecaf888, the tag 76fc… and then the ciphertext.
    auto sealed = from_hex("01cafebabefacedbaddecaf88876fc6ece0f4e1768cddf8853bb2d551b"
                           "522dc1f099567d07f47f37a32a84427d643a8cdcbfe5c0c97598a2bd2555d1aa8cb08e48590dbb3da7b08b1056828838c5f61e6393ba7a0abcc9f662");
    EXPECT_EQ(open_sealed_record(key, from_hex("feedfacedeadbeeffeedfacedeadbeefabaddad2"), sealed).value(),
        from_hex("d9313225f88406e5a55909c5aff5269a86a7a9531534f7da2e4c303d8a318a721c3c0c95956809532fcf0e2449a6b525b16aedf5aa0de657ba637b39"));

    Bytes32 salt;
    std::iota(key.begin(), key.end(), 0);
    std::iota(salt.begin(), salt.end(), 32);
    EXPECT_TRUE(std::ranges::equal(hkdf_sha256(key, salt, bytes_of("trevalon")), from_hex("2f79c25090c14e043fde4be0ecd83a6eaef432d29d3c1da67d9e1b6c07247075")));
}

TEST(Random, IdentifiersAreOfVersionFour)
{
    auto uuid = random_uuid().value();
    // The shift binds tighter than the mask, so this reads bits 12 to 15.
    EXPECT_EQ(uuid.high >> 12 & 0xf, 4);
    EXPECT_EQ(uuid.low >> 62, 2);
    EXPECT_NE(uuid, random_uuid().value());
}
