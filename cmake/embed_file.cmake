# cmake -DINPUT=file -DOUTPUT=file.cpp -DHEADER=header.h -DFUNCTION=name -P embed_file.cmake
#
# Writes a source file whose function returns the bytes of INPUT. They form one string literal, which compiles many
# times faster than a list of numbers.

file(READ "${INPUT}" hex HEX)
string(REPEAT ".." 64 one_line)
string(REGEX REPLACE "(${one_line})" "\\1\"\n    \"" hex "${hex}")
string(REGEX REPLACE "([0-9a-f][0-9a-f])" "\\\\x\\1" bytes "${hex}")

file(WRITE "${OUTPUT}" "// Generated from ${INPUT}.

#include \"${HEADER}\"

#pragma GCC diagnostic ignored \"-Woverlength-strings\"

zelk::ByteSpan zelk::${FUNCTION}() {
  static const unsigned char bytes[] =
    \"${bytes}\";
  return {bytes, sizeof bytes - 1};
}
")
