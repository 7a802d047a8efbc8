#pragma once

#include <string>
#include <string_view>

// What stands before a document's root.
constexpr std::string_view kXmlDeclaration =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";

// XML written piece by piece to the end of a text, as the web services answer: UTF-8, with the
// entities of Text2Xml.
void AppendEscaped(std::string& out, std::string_view utf8);
// "<tag>text</tag>"
void AppendElement(std::string& out, const char* tag, std::string_view utf8);
void AppendElement(std::string& out, const char* tag, const wchar_t* text);
// "<textId>IDS_00355</textId>": a text that the reader shows in his own language.
void AppendTextId(std::string& out, int id);
