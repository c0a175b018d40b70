/** Lets the user choose files of a kind ("image/*") with the phone's own dialog; none when they leave it. */
export function chooseFiles(accept: string, multiple = false): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = multiple;
  input.hidden = true;
  return new Promise((resolve) => {
    input.onchange = input.oncancel = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    // Browsers may forget an element that stands nowhere before its user has chosen, and nobody hears of his files.
    document.body.append(input);
    input.click();
  });
}
