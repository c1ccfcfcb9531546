/*
 * Times reading and writing one large generated document with xDomDocument, RapidJSON and
 * simdjson. The first call of TheFiles builds the document and saves it in a temporary directory;
 * later calls share it, so the benchmarks can run in any order or alone. Readers take the saved
 * file, and writers all write under the name `copy`.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/filewritestream.h>
#include <rapidjson/prettywriter.h>
#include <simdjson.h>

#include <QTemporaryDir>
#include <cstdio>
#include <fstream>
#include <memory>
#include <random>

#include "foundation/xDom/xDomDocument.h"

// A typed document whose text has 200 MB: half of it settings of a few characters, half of it meshes
// kept in the text. The yardsticks read and write the same text, but leave the values encoded.

namespace {

// The directory comes first because the paths are initialised from it; it is also destroyed last,
// which removes the files.
struct Files {
    QTemporaryDir dir;
    xDomDocument document;
    const std::string path = dir.filePath("plan").toStdString();
    const std::string json = path + ".json";
    const std::string copy = dir.filePath("copy").toStdString();

    Files() {
        // The fixed seed gives the same document in each run, which keeps results comparable.
        std::mt19937 random(1);
        // 75,000 objects with 20 values each make 1.5 million small settings.
        for (int i = 0; i < 75'000; ++i) {
            xDomValue* object = document.CreateElement("OBJECT" + std::to_string(i));
            for (int k = 0; k < 20; ++k)
                object->CreateElement("PARAMETER_" + std::to_string(k))->SetString(std::to_string(random() / 7.0));
        }
        // 750 meshes of 100,000 bytes are 75 million bytes before they are encoded as text.
        for (int i = 0; i < 750; ++i) {
            std::vector<char> mesh(100'000);
            for (char& byte : mesh) byte = static_cast<char>(random());
            xDomValue* node = document.CreateElement("MESH" + std::to_string(i));
            node->SetData(std::move(mesh));
            node->SetStoreAsBinary(false);
        }
        if (!document.SaveJson(path)) std::abort();
    }
};

Files& TheFiles() {
    static Files files;
    return files;
}

std::string ReadText() {
    // Opening at the end makes tellg return the file's size; the read then has to go back to the
    // start.
    std::ifstream file(TheFiles().json, std::ios::binary | std::ios::ate);
    std::string text(static_cast<std::size_t>(file.tellg()), '\0');
    file.seekg(0).read(text.data(), static_cast<std::streamsize>(text.size()));
    return text;
}

void ReadOurs(benchmark::State& state) {
    // Builds the files before the timed loop; otherwise the first iteration would include
    // generating them.
    TheFiles();
    for (auto _ : state) benchmark::DoNotOptimize(xDomDocument::LoadJson(TheFiles().path));
}
// Wall time includes waiting for the disk and work on other threads, which the CPU time of the
// main thread leaves out.
BENCHMARK(ReadOurs)->Name("read a 200 MB document/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void ReadRapidJson(benchmark::State& state) {
    TheFiles();
    for (auto _ : state) {
        // The file is read inside the loop because loading it is part of what the other two
        // readers do.
        const std::string text = ReadText();
        rapidjson::Document document;
        document.Parse(text.data(), text.size());
        benchmark::DoNotOptimize(document.MemberCount());
    }
}
BENCHMARK(ReadRapidJson)->Name("read a 200 MB document/RapidJSON")->Unit(benchmark::kMillisecond)->UseRealTime();

void ReadSimdjson(benchmark::State& state) {
    TheFiles();
    for (auto _ : state) {
        // A new parser for each iteration, since a kept one would reuse its buffers and hide the
        // cost of allocating them.
        simdjson::dom::parser parser;
        benchmark::DoNotOptimize(parser.load(TheFiles().json).error());
    }
}
BENCHMARK(ReadSimdjson)->Name("read a 200 MB document/simdjson")->Unit(benchmark::kMillisecond)->UseRealTime();

void WriteOurs(benchmark::State& state) {
    TheFiles();
    for (auto _ : state) benchmark::DoNotOptimize(TheFiles().document.SaveJson(TheFiles().copy));
}
BENCHMARK(WriteOurs)->Name("write a 200 MB document/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void WriteRapidJson(benchmark::State& state) {
    // Reading and parsing stay outside the loop, so only the writing is timed. ReadText also
    // builds the files if needed.
    const std::string text = ReadText();
    rapidjson::Document document;
    document.Parse(text.data(), text.size());
    std::vector<char> buffer(65536);
    for (auto _ : state) {
        std::FILE* file = std::fopen(TheFiles().copy.c_str(), "wb");
        rapidjson::FileWriteStream stream(file, buffer.data(), buffer.size());
        rapidjson::PrettyWriter<rapidjson::FileWriteStream> writer(stream);
        document.Accept(writer);
        std::fclose(file);
    }
}
BENCHMARK(WriteRapidJson)->Name("write a 200 MB document/RapidJSON")->Unit(benchmark::kMillisecond)->UseRealTime();

void WriteSimdjson(benchmark::State& state) {
    TheFiles();
    simdjson::dom::parser parser;
    // The element points into the parser's memory, so the parser has to live through the loop.
    const simdjson::dom::element document = parser.load(TheFiles().json);
    // The whole text is built in memory, without indentation, and then written. The temporary
    // stream closes at the end of the statement, so its last flush is timed too.
    for (auto _ : state) std::ofstream(TheFiles().copy, std::ios::binary) << simdjson::to_string(document);
}
BENCHMARK(WriteSimdjson)->Name("write a 200 MB document/simdjson")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
