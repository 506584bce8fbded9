document.body.textContent = 'home';
