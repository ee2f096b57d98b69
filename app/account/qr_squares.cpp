#include "app/account/qr_squares.h"

#include <stdexcept>
#include <vector>

namespace {

using Bytes = std::vector<quint8>;

// The number of check bytes in a block, and the number of blocks, for each version of the code from 1 on.
constexpr int checkBytes[] = {7, 10, 15, 20, 26, 18, 20, 24, 30, 18, 20, 24, 26, 30, 22, 24, 28, 30, 28, 28};
constexpr int blockCounts[] = {1, 1, 1, 1, 1, 2, 2, 2, 2, 4, 4, 4, 4, 4, 6, 6, 6, 6, 7, 8};

// The positions of the small aligning marks, which are the same in both directions.
std::vector<int> marksOf(int version) {
    if (version == 1) return {};
    const int count = version / 7 + 2, last = version * 4 + 10;
    const int step = (version * 4 + count * 2 + 1) / (count * 2 - 2) * 2;
    std::vector<int> marks{6};
    for (int i = count - 2; i >= 0; --i) marks.push_back(last - i * step);
    return marks;
}

int bitsIn(int version) {
    const int count = version == 1 ? 0 : version / 7 + 2;
    const int aligning = count ? (25 * count - 10) * count - 55 : 0;
    return (16 * version + 128) * version + 64 - aligning - (version >= 7 ? 36 : 0);
}

quint8 product(quint8 a, quint8 b) {  // this multiplies in the field of 256 elements
    int result = 0;
    for (int bit = 7; bit >= 0; --bit) result = (result << 1) ^ (result >> 7) * 0x11D ^ (b >> bit & 1) * a;
    return quint8(result);
}

Bytes checksOf(const Bytes& data, int count) {
    Bytes divisor(count);
    divisor.back() = 1;
    for (quint8 i = 0, root = 1; i < count; ++i, root = product(root, 2))
        for (int k = 0; k < count; ++k)
            divisor[k] = product(divisor[k], root) ^ (k + 1 < count ? divisor[k + 1] : quint8{0});
    Bytes rest(count);
    for (const quint8 byte : data) {
        const quint8 factor = byte ^ rest.front();
        rest.erase(rest.begin());
        rest.push_back(0);
        for (int k = 0; k < count; ++k) rest[k] ^= product(divisor[k], factor);
    }
    return rest;
}

// The text gets its length in front and a filling behind. It is then cut into blocks, which are interleaved, and so are
// their check bytes.
Bytes contentOf(const QByteArray& text, int version, int room) {
    Bytes data;
    int bits = 0;
    const auto append = [&](int value, int count) {
        while (count--) {
            if (bits++ % 8 == 0) data.push_back(0);
            data.back() |= (value >> count & 1) << (7 - (bits - 1) % 8);
        }
    };
    append(0b0100, 4);
    append(int(text.size()), version < 10 ? 8 : 16);
    for (const char byte : text) append(quint8(byte), 8);
    append(0, 4);
    for (bool isOdd = true; int(data.size()) < room; isOdd = !isOdd) data.push_back(isOdd ? 0xEC : 0x11);

    const int blocks = blockCounts[version - 1], checks = checkBytes[version - 1];
    std::vector<Bytes> parts, ends;
    for (int i = 0, start = 0; i < blocks; ++i) {
        const int length = room / blocks + (i >= blocks - room % blocks);
        parts.emplace_back(data.begin() + start, data.begin() + start + length);
        ends.push_back(checksOf(parts.back(), checks));
        start += length;
    }
    Bytes all;
    for (const auto& pieces : {parts, ends})
        for (size_t i = 0; i < pieces.back().size(); ++i)
            for (const Bytes& piece : pieces)
                if (i < piece.size()) all.push_back(piece[i]);
    return all;
}

class Squares {
public:
    explicit Squares(int version) : size{version * 4 + 17}, black(size, std::vector<bool>(size)), isFixed{black} {
        for (int i = 0; i < size; ++i) fix(6, i, i % 2 == 0), fix(i, 6, i % 2 == 0);
        for (const QPoint corner : {QPoint{3, 3}, QPoint{size - 4, 3}, QPoint{3, size - 4}}) mark(corner, 4);
        const auto marks = marksOf(version);
        for (const int x : marks)
            for (const int y : marks) {
                const bool isCorner = std::min(x, y) == 6 && (x == y || std::max(x, y) == marks.back());
                if (!isCorner) mark({x, y}, 2);
            }
        describe(0);
        if (version < 7) return;
        int check = version;
        for (int i = 0; i < 12; ++i) check = (check << 1) ^ (check >> 11) * 0x1F25;
        for (int i = 0, all = version << 12 | check; i < 18; ++i)
            fix(size - 11 + i % 3, i / 3, all >> i & 1), fix(i / 3, size - 11 + i % 3, all >> i & 1);
    }

    // The content fills two columns at a time, from the right, upwards and downwards in turn.
    void fill(const Bytes& content) {
        size_t next = 0;
        for (int right = size - 1; right > 0; right -= right == 8 ? 3 : 2)
            for (int i = 0; i < size; ++i)
                for (const int x : {right, right - 1}) {
                    const bool isUpwards = ((right + 1) & 2) == 0;
                    const int y = isUpwards ? size - 1 - i : i;
                    if (isFixed[y][x]) continue;
                    const bool isSet = next < content.size() * 8 && content[next / 8] >> (7 - next % 8) & 1;
                    black[y][x] = isSet != ((x + y) % 2 == 0);  // a pattern breaks up plain areas
                    ++next;
                }
    }

    const int size;
    std::vector<std::vector<bool>> black;

private:
    void fix(int x, int y, bool isBlack) {
        if (x < 0 || y < 0 || x >= size || y >= size) return;
        black[y][x] = isBlack;
        isFixed[y][x] = true;
    }

    void mark(QPoint centre, int reach) {
        for (int y = -reach; y <= reach; ++y)
            for (int x = -reach; x <= reach; ++x) {
                const int ring = std::max(std::abs(x), std::abs(y));
                fix(centre.x() + x, centre.y() + y, ring != 2 - (reach == 2) && ring != 4);
            }
    }

    // Writes the level of error correction and the pattern. Every code holds them twice.
    void describe(int pattern) {
        const int value = 1 << 3 | pattern;
        int check = value;
        for (int i = 0; i < 10; ++i) check = (check << 1) ^ (check >> 9) * 0x537;
        const int all = (value << 10 | check) ^ 0x5412;
        for (int i = 0; i < 15; ++i) {
            const bool isBlack = all >> i & 1;
            fix(8, i < 6 ? i : i < 8 ? i + 1 : size - 15 + i, isBlack);
            fix(i < 8 ? size - 1 - i : i == 8 ? 7 : 14 - i, 8, isBlack);
        }
        fix(8, size - 8, true);
    }

    std::vector<std::vector<bool>> isFixed;
};

}  // namespace

QImage qrSquares(const QByteArray& text) {
    for (int version = 1; version <= int(std::size(checkBytes)); ++version) {
        const int room = bitsIn(version) / 8 - checkBytes[version - 1] * blockCounts[version - 1];
        if (text.size() + (version < 10 ? 2 : 3) > room) continue;
        Squares squares{version};
        squares.fill(contentOf(text, version, room));
        QImage image{squares.size, squares.size, QImage::Format_ARGB32};
        for (int y = 0; y < squares.size; ++y)
            for (int x = 0; x < squares.size; ++x) image.setPixel(x, y, squares.black[y][x] ? 0xFF000000 : 0);
        return image;
    }
    throw std::length_error{"too long for a QR code"};
}
