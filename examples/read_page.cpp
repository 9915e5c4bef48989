// Prints the text of a page: read_page IMAGE
#include <zelk/reader.h>

#include <iostream>

int main(int argc, char** argv) try {
  if (argc != 2) throw std::runtime_error("usage: read_page IMAGE");
  std::cout << zelk::reader::read_page(zelk::reader::Image::from_file(argv[1])).text;
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
