# Sourced by the other scripts: the Debian packages that Zelk needs, and a way to get them.

product_packages=(g++ cmake ninja-build ccache pkg-config libleptonica-dev libutf8proc-dev libcli11-dev
  libpng-dev libdeflate-dev libtiff-dev nlohmann-json3-dev libpoppler-private-dev libfontconfig-dev poppler-data
  fonts-urw-base35)
developer_packages=(libgtest-dev libgmock-dev libbenchmark-dev libfreetype-dev libharfbuzz-dev libeigen3-dev
  fonts-urw-base35 fonts-liberation2 fonts-dejavu-core fonts-sil-charis fonts-paratype fonts-lato fonts-vlgothic
  fortunes python3)
fuzzing_packages=(clang-19 libclang-rt-19-dev llvm-19)
arm64_packages=(clang-19 binutils-aarch64-linux-gnu qemu-user-static)
arm64_libraries=(libc++-19-dev libc++abi-19-dev libgcc-12-dev)
training_packages=(fonts-texgyre fonts-cmu fonts-oldstandard fonts-ebgaramond fonts-linuxlibertine fonts-dejavu-extra
  fonts-crosextra-caladea fonts-crosextra-carlito fonts-noto-core fonts-open-sans fonts-junicode
  fonts-goudybookletter fonts-fanwood fonts-stix fonts-courier-prime fonts-pc fonts-dotgothic16 fonts-terminus
  texlive-fonts-extra fortunes-de fortunes-es scowl wamerican wbritish wfrench wngerman wspanish
  aspell aspell-{es,cs,sk,sl,hr,ro,el,ru,et,lv} hunspell-{tr,sr,hu,lt} python3.11-doc
  libpython3.11-stdlib perl-modules-5.36 iso-codes
  witalian wportuguese wbrazilian wdutch wcatalan wdanish wswedish wnorwegian wpolish wbulgarian wukrainian
  libreoffice-l10n-{bg,ca,cs,da,de,el,es,et,fi,fr,hr,hu,it,lt,lv,nb,nl,pl,pt,pt-br,ro,ru,sk,sl,sr,sv,tr,uk}
  libreoffice-help-{fi,hu})

# Installs those of the named packages that are missing. Elsewhere than on Debian, bring them yourself.
install_packages() {
  command -v dpkg-query >/dev/null || return 0
  local package missing=() as_root=()
  for package in "$@"; do
    [[ $(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null) == installed ]] || missing+=("$package")
  done
  ((${#missing[@]})) || return 0
  ((EUID == 0)) || as_root=(sudo)
  echo "Installing ${missing[*]}" >&2
  "${as_root[@]}" apt-get update -qq >&2
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install -y -qq --no-install-recommends -o DPkg::Lock::Timeout=600 "${missing[@]}" >&2
}
